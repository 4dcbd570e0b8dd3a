/** What an annotation must be like for a region to be made around it. */
import { UnitPrefix } from 'engine/protocol/enums';
import { TagZodSchema } from 'libs/chart-dataset/tags';
import { typedNumber } from 'libs/components/number-text';
import {
  isMetadataCategory,
  kMetadataCategoryStimulator,
  type MetadataKeyEntry,
  MetadataKeyEntrySchema,
} from 'libs/persistence/metadata-key-cache';
import type { Annotation } from 'libs/varn-annotations/annotation';
import { kUnitPrefixes } from 'libs/zorbel-sys/zorbel-enums';
import { z } from 'zod';

// Stored texts: never change one.
export const kTextTests = ['matches', 'contains', 'excludes'] as const;
export const kNumberTests = ['equals', 'is less than', 'is greater than'] as const;
export const kMetadataTests = [...kTextTests, ...kNumberTests] as const;

export type TextTest = (typeof kTextTests)[number];
export type NumberTest = (typeof kNumberTests)[number];
export type MetadataTest = (typeof kMetadataTests)[number];

const isTextTest = (test: string): test is TextTest => kTextTests.some(known => known === test);

export const ConditionSchema = z.discriminatedUnion('target', [
  z.object({ target: z.literal('name'), test: z.enum(kTextTests), pattern: z.string() }),
  z.object({ target: z.literal('tag'), tags: z.array(TagZodSchema) }),
  z.object({
    target: z.literal('metadata'),
    metadataKey: MetadataKeyEntrySchema,
    test: z.enum(kMetadataTests),
    pattern: z.string(),
  }),
]);

export type Condition = z.infer<typeof ConditionSchema>;
export type ConditionOn<Target extends Condition['target']> = Extract<Condition, { target: Target }>;

export type TestedAnnotation = Pick<Annotation, 'name' | 'tags' | 'metadata'>;

/** Case never counts; white space at the ends does not when the whole text is compared. */
export function stringComparison(text: string, pattern: string, test: TextTest): boolean {
  const [base, wanted] = [text.toLowerCase(), pattern.toLowerCase()];
  if (test === 'matches') return base.trim() === wanted.trim();
  return base.includes(wanted) === (test === 'contains');
}

type Value = NonNullable<Annotation['metadata']>[string][string];

/**
 * By the numbers with which the texts begin. With a unit behind the pattern's, such as "3 V", only values of that unit pass,
 * whatever the prefix; without one, values are compared as they are written.
 */
function numberComparison({ prefixedValue, prefix, units = '' }: Value, pattern: string, test: NumberTest): boolean {
  let value = Number.parseFloat(String(prefixedValue));
  let wanted = typedNumber(pattern, true); // stored with the project: the same in every language
  const wantedUnit = /[^\d\s.,][^\d]*$/.exec(pattern)?.[0].trim();
  if (wantedUnit) {
    const plain = wantedUnit.slice(-units.length);
    const wantedPrefix = kUnitPrefixes.getEnumForPrefixName(wantedUnit.slice(0, -units.length));
    if (!units || plain.toLowerCase() !== units.toLowerCase() || !wantedPrefix) return false;
    value = withoutPrefix(value, prefix);
    wanted = withoutPrefix(wanted, wantedPrefix);
  }
  if (test === 'equals') return value === wanted;
  return test === 'is less than' ? value < wanted : value > wanted;
}

/** 70 mV is to be the same as 0.07 V. */
const withoutPrefix = (value: number, prefix = UnitPrefix.kNoPrefix): number =>
  Number((value * (kUnitPrefixes.getPrefixValueForEnum(prefix) ?? 1)).toPrecision(12));

export function conditionSatisfied(condition: Condition, annotation: TestedAnnotation): boolean {
  if (condition.target === 'name') return stringComparison(annotation.name, condition.pattern, condition.test);
  if (condition.target === 'tag') {
    return condition.tags.every(tag =>
      annotation.tags.some(({ name, type }) => name === tag.name && type === tag.type),
    );
  }
  const { metadataKey, test, pattern } = condition;
  const entry = annotation.metadata?.[metadataKey.category]?.[metadataKey.name];
  if (!entry) return false;
  return isTextTest(test)
    ? stringComparison(String(entry.prefixedValue), pattern, test)
    : numberComparison(entry, pattern, test);
}

/** All of them; without any, every annotation will do. */
export const conditionsSatisfied = (conditions: readonly Condition[], annotation: TestedAnnotation): boolean =>
  conditions.every(condition => conditionSatisfied(condition, annotation));

/** As it stands in lists. */
export const describeMetadataKey = ({ name, category }: MetadataKeyEntry): string => `${name} (${category})`;

/** The name may itself hold brackets: the last ones are those of the category. */
export function getMetadataKeyFromInput(
  input: string,
): { name: string; category: typeof kMetadataCategoryStimulator } | undefined {
  const [, name, category] = /^(.*)\s\(([^()]*)\)\s*$/s.exec(input) ?? [];
  if (name === undefined || category === undefined || !isMetadataCategory(category.trim())) return undefined;
  return { name: name.trim(), category: kMetadataCategoryStimulator };
}
