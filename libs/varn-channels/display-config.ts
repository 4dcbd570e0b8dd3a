import { z } from 'zod';

/** What the user chose to see in the lanes of the chart, the same for all recordings of the project. */
export const DisplayConfigSchema = z.object({
  showAnnotations: z.boolean(),
  showRegions: z.boolean(),
  annotationLabelState: z.enum(['horizontal', 'vertical']).default('vertical'),
});

export type DisplayConfig = z.infer<typeof DisplayConfigSchema>;

export const kDefaultDisplayConfig: Readonly<DisplayConfig> = {
  showAnnotations: true,
  showRegions: true,
  annotationLabelState: 'vertical',
};
