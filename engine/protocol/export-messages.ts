import { z } from 'zod';
import { signal } from './calculation-messages';
import type { OpenedRecording } from './file-messages';
import { answers, defineEvent, definePost, defineRequest } from './message';

const block = z.object({
  /** Its place in the recording, from 0. */
  index: z.number(),
  /** Milliseconds since 1970 at tick 0, and what the local clocks were ahead of UTC. */
  startUtc: z.number(),
  zoneMinutes: z.number(),
  secsPerTick: z.number(),
  /** `from … to)` */
  from: z.number(),
  to: z.number(),
  /** Samples leave the engine in the unit shown: the signal's factor and offset lead there, prefix and all. */
  channels: z.array(z.object({ name: z.string(), subject: z.string(), unit: z.string(), signal })),
  comments: z.array(z.object({ tick: z.number(), text: z.string() })),
});
export type ExportedBlock = z.infer<typeof block>;

/** A recording, or a region of one. `name` is the region's, or again the recording's. */
const section = z.object({ recording: z.string(), name: z.string(), blocks: z.array(block) });
export type ExportedSection = z.infer<typeof section>;

export enum ExportFormat {
  kHdf5 = 1,
  kText = 2,
}

/** What users choose between. The extension is written as it stands here. */
export const kExportFormats: Readonly<Record<ExportFormat, { ext: string; extDescription: string }>> = {
  // Files are told apart by these alone. "Export Recording…" lists a type when both lists of `files-interfaces.ts` have it, too.
  [ExportFormat.kHdf5]: { ext: 'HDF5', extDescription: 'HDF5 data' },
  [ExportFormat.kText]: { ext: 'txt', extDescription: 'Text' },
};

const format = z.enum(ExportFormat);
/** Answered when the file is whole under its name, or with the reason why it is not. */
export const kExport = defineRequest(
  'export',
  z.object({ id: z.number(), path: z.string(), format, sections: z.array(section) }),
  answers<{ isCancelled: boolean }>(),
);
export const kExportProgress = defineEvent('export.progress', answers<{ id: number; progress: number }>());
export const kCancelExport = definePost('export.cancel', z.object({ id: z.number() }));

/**
 * Writes an archive of files, each under its name. Of one that the service has open it holds a copy of one moment, since
 * others may record and edit meanwhile.
 */
export const kPackFiles = defineRequest(
  'export.pack',
  z.object({ id: z.number(), path: z.string(), files: z.array(z.object({ path: z.string(), name: z.string() })) }),
  answers<{ isCancelled: boolean }>(),
);

/** What the text export of a section would hold, but for the decimal sign. */
export const kTextOf = defineRequest(
  'export.text',
  z.object({ section, hasDecimalComma: z.boolean() }),
  answers<string>(),
);

/** Writes a recording as one file of our own form. */
export const kSaveRecording = defineRequest(
  'recording.save',
  z.object({
    file: z.number(),
    path: z.string(),
    structure: z.string(),
    withData: z.boolean(),
    /** Of the recorded blocks; the rest is left out. */
    needed: z.array(z.object({ block: z.number(), first: z.number(), end: z.number() })),
  }),
  answers<undefined>(),
);
/** Makes a recording of the project from such a file. */
export const kImportRecording = defineRequest(
  'recording.import',
  /** Without a name the recording keeps that of the file, if it is free. */
  z.object({ folder: z.string(), path: z.string(), name: z.string().optional() }),
  answers<OpenedRecording>(),
);
