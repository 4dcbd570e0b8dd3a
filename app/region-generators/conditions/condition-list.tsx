/** The conditions on annotations, one below the other, each with what it tests and a button that removes it. */

import {
  convertFromUITag,
  convertToUITag,
  getTagsOfType,
  offerTags,
  type Tag,
  tagsAreEqual,
} from 'libs/chart-dataset/tags';
import { FocusInput, TypedField } from 'libs/components/focus-input';
import { Separator } from 'libs/components/forms/separator';
import { readNumber } from 'libs/components/number-text';
import { kOncePerGesture } from 'libs/components/presses';
import { BorderlessButton, StandardButton } from 'libs/components/standard-buttons';
import { Tags } from 'libs/components/tags/tags';
import { Text } from 'libs/components/text/text';
import { useTypedText } from 'libs/components/typed-text';
import { localise } from 'libs/localisation/localise';
import { kMetadataCategoryStimulator, type MetadataKeyEntry } from 'libs/persistence/metadata-key-cache';
import { getAnnotations } from 'libs/varn-annotations/annotations-access';
import { getProject } from 'libs/varn-project/project-access';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { Fragment } from 'react';
import { recordingsOf } from 'services/device-recording/recordings-of';
import { Picker } from '../picker';
import {
  type Condition,
  type ConditionOn,
  describeMetadataKey,
  getMetadataKeyFromInput,
  kMetadataTests,
  kNumberTests,
  kTextTests,
  type MetadataTest,
} from './annotation-conditions';

const kTargets = ['name', 'tag', 'metadata'] as const;
type Target = (typeof kTargets)[number];

const kTargetLabels: Record<Target, string> = {
  name: localise('annotation-conditions.target.name', 'Name'),
  tag: localise('annotation-conditions.target.tag', 'Tags'),
  metadata: localise('annotation-conditions.target.metadata', 'Stimulus'),
};

function makeCondition(target: Target, [key]: readonly MetadataKeyEntry[]): Condition {
  if (target === 'name') return { target, test: 'contains', pattern: '' };
  if (target === 'tag') return { target, tags: [] };
  const metadataKey = { name: key?.name ?? '', category: kMetadataCategoryStimulator } as const;
  return { target, metadataKey, test: usualTest(metadataKey), pattern: '' };
}

/** The stimulus has names and numbers: the first value that was recorded tells which of them this is. */
function usualTest({ name, category }: MetadataKeyEntry): MetadataTest {
  for (const annotations of allAnnotations()) {
    for (const { metadata } of annotations.items.values()) {
      const value = metadata?.[category]?.[name]?.prefixedValue;
      if (value !== undefined) return Number.isNaN(Number(value)) ? 'matches' : 'equals';
    }
  }
  return 'matches';
}

/** Of the recordings of the project. */
function allAnnotations() {
  const project = getProject();
  const recordings = project ? recordingsOf(project).openedRecordings : [];
  return recordings.flatMap(({ dataset }) => getAnnotations(dataset) ?? []);
}

interface ConditionListProps {
  conditions: readonly Condition[];
  update: (conditions: Condition[]) => void;
}

export const ConditionList = observer(function ConditionList({ conditions, update }: ConditionListProps) {
  const keys = getProject()?.getMetadataKeys('annotation') ?? [];
  const replace = (index: number, condition: Condition) => update(conditions.toSpliced(index, 1, condition));
  const add = localise('annotation-conditions.add', 'Add condition');
  return (
    <List role="group" aria-label={localise('annotation-conditions.title', 'Conditions on annotations')}>
      {conditions.length === 0 && (
        <Text intent="muted" lineHeightInEm={1.3}>
          {localise('annotation-conditions.none', 'A region is made around every annotation.')}
        </Text>
      )}
      {conditions.map((condition, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: conditions have nothing but their places
        <Fragment key={index}>
          {index > 0 && <Separator customMargin="0" />}
          <Line>
            <Fields>
              <Picker
                options={kTargets}
                selected={condition.target}
                describe={target => kTargetLabels[target]}
                title={localise('annotation-conditions.target', 'What is tested of the annotation')}
                onSelected={target => replace(index, makeCondition(target, keys))}
              />
              <ConditionFields condition={condition} keys={keys} update={changed => replace(index, changed)} />
            </Fields>
            <BorderlessButton
              icon="vki-trash"
              intent="destructive"
              title={localise('annotation-conditions.remove', 'Remove this condition')}
              aria-label={localise('annotation-conditions.remove', 'Remove this condition')}
              onClick={() => update(conditions.toSpliced(index, 1))}
            />
          </Line>
        </Fragment>
      ))}
      <div>
        <StandardButton
          {...kOncePerGesture}
          text={add}
          title={add}
          icon="vki-add"
          aria-label={add}
          onClick={() => update([...conditions, makeCondition('name', keys)])}
        />
      </div>
    </List>
  );
});

interface FieldsProps<C extends Condition = Condition> {
  condition: C;
  update: (condition: Condition) => void;
}

function ConditionFields({ condition, keys, update }: FieldsProps & { keys: readonly MetadataKeyEntry[] }) {
  if (condition.target === 'name') return <NameConditionRow condition={condition} update={update} />;
  if (condition.target === 'tag') return <TagConditionRow condition={condition} update={update} />;
  return <MetadataConditionRow condition={condition} keys={keys} update={update} />;
}

const kTestTitle = localise('annotation-conditions.test', 'How it is compared');
const kTestLabels: Record<MetadataTest, string> = {
  matches: localise('annotation-conditions.test.matches', 'matches'),
  contains: localise('annotation-conditions.test.contains', 'contains'),
  excludes: localise('annotation-conditions.test.excludes', 'excludes'),
  equals: localise('annotation-conditions.test.equals', 'equals'),
  'is less than': localise('annotation-conditions.test.less', 'is less than'),
  'is greater than': localise('annotation-conditions.test.greater', 'is greater than'),
};
const kMetadataTestGroups = [
  { label: localise('annotation-conditions.test.text', 'Text'), options: kTextTests },
  { label: localise('annotation-conditions.test.number', 'Number'), options: kNumberTests },
];
const kNumberPlaceholder = localise('annotation-conditions.pattern.number', 'Number and unit, as "3 V"');
const kPatternPlaceholders: Record<MetadataTest, string> = {
  matches: localise('annotation-conditions.pattern.matches', 'The whole text'),
  contains: localise('annotation-conditions.pattern.contains', 'Any part of the text'),
  excludes: localise('annotation-conditions.pattern.excludes', 'What must not be in it'),
  equals: kNumberPlaceholder,
  'is less than': kNumberPlaceholder,
  'is greater than': kNumberPlaceholder,
};

function Pattern({ title, condition, update }: FieldsProps<ConditionOn<'name' | 'metadata'>> & { title: string }) {
  const { pattern: initialValue, test } = condition;
  const common = { initialValue, placeholder: kPatternPlaceholders[test], ariaLabel: title };
  const change = (pattern: string) => update({ ...condition, pattern });
  if (kNumberTests.some(numberTest => numberTest === test)) return <QuantityInput {...common} onChange={change} />;
  return <FocusInput {...common} title={title} onValueCommitted={change} />;
}

/** Stored with the project, and read in every language. */
const withDecimalPoint = (text: string): string => text.replace(/^(\s*[-+−]?\d*),/, '$1.');

/** A number that keeps what is typed behind it. */
function QuantityInput({
  initialValue,
  onChange,
  ...field
}: {
  initialValue: string;
  placeholder: string;
  ariaLabel: string;
  onChange: (text: string) => void;
}) {
  const typed = useTypedText({
    ownersText: initialValue,
    refusalOf: text => readNumber(text, {}).error,
    handOver: text => onChange(withDecimalPoint(text)),
    handsOverAtPause: true,
    isSame: (text, other) => withDecimalPoint(text) === withDecimalPoint(other),
  });
  const error = typed.refusal ?? readNumber(initialValue, {}).error;
  return <TypedField {...field} typed={typed} title={error ?? field.ariaLabel} hasError={error !== undefined} />;
}

const NameConditionRow = ({ condition, update }: FieldsProps<ConditionOn<'name'>>) => (
  <>
    <Picker
      options={kTextTests}
      selected={condition.test}
      describe={test => kTestLabels[test]}
      title={kTestTitle}
      onSelected={test => update({ ...condition, test })}
    />
    <Pattern title={localise('annotation-conditions.name', 'Text in the name')} condition={condition} update={update} />
  </>
);

/** Of all annotations of the project, each once. */
function suggestTags(): readonly Tag[] {
  const tags: Tag[] = [];
  for (const { allTags } of allAnnotations()) {
    for (const tag of getTagsOfType(allTags, 'GENERAL')) {
      if (!tags.some(other => tagsAreEqual(other, tag))) tags.push(tag);
    }
  }
  return tags;
}

const TagConditionRow = observer(function TagConditionRow({ condition, update }: FieldsProps<ConditionOn<'tag'>>) {
  const { tags } = condition;
  const title = localise('annotation-conditions.tags', 'Tags that the annotation must have');
  return (
    <>
      <Text intent="muted">{localise('annotation-conditions.tags.contain', 'contain')}</Text>
      <Tags
        tags={tags.map((tag, index) => convertToUITag(tag, String(index)))}
        suggestedTags={() => offerTags(suggestTags())}
        allowNew={false}
        placeholder={localise('annotation-conditions.tags.search', 'Search tags')}
        title={title}
        onAdd={({ id = '', name, type }) => {
          const tag = convertFromUITag({ id, name, type: type || 'GENERAL' });
          if (!tags.some(other => tagsAreEqual(other, tag))) {
            update({ ...condition, tags: [...tags, { name: tag.name, type: tag.type }] });
          }
        }}
        onDelete={index => {
          const removed = tags[index];
          if (removed) update({ ...condition, tags: tags.filter(tag => !tagsAreEqual(tag, removed)) });
        }}
      />
    </>
  );
});

function MetadataConditionRow({
  condition,
  keys,
  update,
}: FieldsProps<ConditionOn<'metadata'>> & { keys: readonly MetadataKeyEntry[] }) {
  const selected = describeMetadataKey(condition.metadataKey);
  // Also while no annotation has it.
  const options = [...new Set([...(condition.metadataKey.name ? [selected] : []), ...keys.map(describeMetadataKey)])];
  if (options.length === 0) {
    const none = localise('annotation-conditions.no-stimulus', 'No stimulus has been recorded in this project yet.');
    return <Text intent="muted">{none}</Text>;
  }
  return (
    <>
      <Picker
        options={options}
        selected={selected}
        title={localise('annotation-conditions.key', 'Value of the stimulus')}
        onSelected={input => {
          const metadataKey = getMetadataKeyFromInput(input);
          if (!metadataKey) return;
          const test = condition.pattern === '' ? usualTest(metadataKey) : condition.test;
          update({ ...condition, metadataKey, test });
        }}
      />
      <Picker
        options={kMetadataTests}
        groups={kMetadataTestGroups}
        selected={condition.test}
        describe={test => kTestLabels[test]}
        title={kTestTitle}
        onSelected={test => update({ ...condition, test })}
      />
      <Pattern
        title={localise('annotation-conditions.value', 'Text or number to compare with')}
        condition={condition}
        update={update}
      />
    </>
  );
}

const List = styled.div`
  display: flex;
  flex-direction: column;
  gap: 8px;
`;

const Line = styled.div`
  display: flex;
  align-items: center;
  gap: 4px;
`;

const Fields = styled.div`
  display: flex;
  flex: 1;
  flex-wrap: wrap;
  align-items: center;
  gap: 6px;
  min-width: 0;

  & > select {
    flex: 0 1 auto;
    width: auto;
  }
`;
