/** The stored rule by which regions are laid over recordings, and what the kinds of rules have in common. */
import type { Dataset } from 'libs/chart-dataset/dataset';
import { generateUniqueName } from 'libs/chart-dataset/generate-unique-name';
import type { SignalSet } from 'libs/chart-dataset/signal-set';
import { all, type InterfaceToken, register } from 'libs/factory';
import type { MetadataKeyEntry } from 'libs/persistence/metadata-key-cache';
import type { Annotation } from 'libs/varn-annotations/annotation';
import type { Recording } from 'libs/varn-recordings/recording';
import type { BlockRange } from 'libs/varn-regions/place-id';
import { TickPositionSchema } from 'libs/zorbel-sys/zorbel-types';
import type { ReactNode } from 'react';
import { z } from 'zod';

export const RegionGeneratorSchema = z.object({
  /** Distinct within the project. */
  name: z.string(),
  enabled: z.boolean(),
  /** The id of the regions' type. */
  type: z.string().optional(),
  /** The key of its kind. */
  generatorType: z.string(),
  generatorData: z.record(z.string(), z.unknown()).optional(),
  /** In each recording; all of it when absent. */
  bounds: z.object({ left: TickPositionSchema, right: TickPositionSchema }).optional(),
  /** By their names, so that they are found in every recording. All signals when absent. */
  signals: z.array(z.string()).optional(),
  /** All recordings when absent. */
  recordings: z.array(z.string()).optional(),
  /** Generated regions that the user removed or replaced, by the ids that they have within their recording. */
  exclusions: z.array(z.object({ recording: z.string(), id: z.string() })),
});

/** Never changed in place: lists, actions and editors share it. */
export type RegionGenerator = Readonly<z.infer<typeof RegionGeneratorSchema>>;

export interface BlockBounds {
  /** No region reaches beyond them. */
  hard: BlockRange;
  /** Every region has some of what lies within them. */
  soft: BlockRange;
}

export interface LocalRegion extends BlockRange {
  /** Distinct among the regions of the generator in one recording. Stored in exclusions: never change how it is made. */
  id: string;
  /**
   * Of a region that is known by its place alone: what the ones beside it do not show as well. The right end lies before the left
   * one where all of it is shown several times.
   */
  own?: BlockRange;
  /** In place of the generator's signals. */
  signalSet?: SignalSet | undefined;
  /** Around which it was made. */
  parentAnnotation?: Annotation;
}

/** A kind of generator: a class of static members only. */
export interface RegionGeneratorKind {
  /** Stored: never change it. */
  readonly key: string;
  readonly title: string;
  /** The settings of a new generator. */
  readonly default: object;
  /** More data only adds regions, behind those that are there. */
  readonly onlyGrows: boolean;
  /** What lies outside the bounds is left out by the caller. Settings that cannot be read give no regions. */
  generate(data: unknown, dataset: Dataset, block: { index: number; bounds: BlockBounds }): Iterable<LocalRegion>;
  /** The form for the settings. */
  ui(data: unknown, update: (data: object) => void): ReactNode;
  getMetadataKeys(recording: Recording): MetadataKeyEntry[];
}

export const IRegionGenerator: InterfaceToken<unknown, RegionGeneratorKind> = register('IRegionGenerator');

export const findKind = (key: string): RegionGeneratorKind | undefined =>
  all(IRegionGenerator).find(kind => kind.key === key);

/** Its name gets a number when one of the others has it. */
export const withUniqueName = (
  generator: RegionGenerator,
  generators: readonly RegionGenerator[],
  ownIndex?: number,
): RegionGenerator => ({
  ...generator,
  name: generateUniqueName(
    generator.name,
    generators.flatMap(({ name }, index) => (index === ownIndex ? [] : name)),
  ),
});

const kDefaultGenerator: RegionGenerator = {
  name: 'Generator',
  enabled: true,
  generatorType: 'time',
  exclusions: [],
};

export function defaultGenerator(generators: readonly RegionGenerator[] = []): RegionGenerator {
  const kind = findKind(kDefaultGenerator.generatorType);
  return withUniqueName({ ...kDefaultGenerator, generatorData: { ...kind?.default } }, generators);
}
