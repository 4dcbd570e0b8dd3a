/** The properties view in which an annotation is named, tagged, moved and removed. */
import type { UnitPrefix } from 'engine/protocol/enums';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { convertToUITag, makeTag, offerTags } from 'libs/chart-dataset/tags';
import { getAllColorSelectorColors } from 'libs/color/colors';
import { ColorPicker } from 'libs/components/colors/color-picker';
import { focusForTyping } from 'libs/components/focus-in-layers';
import { FocusInput } from 'libs/components/focus-input';
import { Row, RowLabel, Rows, RowValue, TopRowLabel } from 'libs/components/forms/form-rows';
import { SelectDropdown } from 'libs/components/select-dropdown';
import { StandardButton } from 'libs/components/standard-buttons';
import { Tags } from 'libs/components/tags/tags';
import TimeInput from 'libs/components/time-input';
import { localise } from 'libs/localisation/localise';
import type { Annotation } from 'libs/varn-annotations/annotation';
import type { AnnotationProperties as Properties } from 'libs/varn-annotations/annotation-record';
import {
  getAnnotationSignalDropdownOptions,
  getOptionValueFromSignalSetForAnnotationDropdown,
  getSignalSetFromAnnotationDropdownOption,
} from 'libs/varn-annotations/annotation-signal-options';
import { PreviewInRoom } from 'libs/varn-data-preview/preview-in-room';
import styled from 'libs/varn-styled-components';
import { kUnitPrefixes } from 'libs/zorbel-sys/zorbel-enums';
import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { canStillChange, type ViewState, type ViewStateWithPreview } from './annotation-properties-state';

/**
 * Also the accessible name of the whole region.
 */
export const kAnnotationPropertiesTitle = localise('annotation-service.properties.title', 'Annotation');

/** So long after it was made, an annotation without a name is one that the user is about to name. */
const kJustMadeMs = 2000;

/**
 * Renders nothing without an active annotation. The chart is made and dropped through the
 * callbacks handed to PreviewInRoom, not by this render.
 */
export const AnnotationProperties = observer(function AnnotationProperties({
  model: { state },
}: {
  model: { state: ViewStateWithPreview };
}) {
  const { annotation, dataset } = state;
  if (!annotation || !dataset) return null;
  const goTo = localise('annotation-properties.goToAnnotationText', 'Go to annotation');
  const remove = localise('annotation-properties.removeAnnotationText', 'Remove annotation');
  // The region's key joins the ids of dataset and annotation, so another annotation gets fresh
  // rows instead of new props for fields that may hold half-typed text. The rows take the
  // annotation as a prop, and handlers for typed values use that one: what is committed while a
  // field goes away reaches the annotation it was typed for, even if another is active by then.
  return (
    <Region key={`${dataset.id} ${annotation.id}`} aria-label={kAnnotationPropertiesTitle}>
      <NameRow annotation={annotation} />
      <TagsRow state={state} annotation={annotation} />
      <ChannelList dataset={dataset} annotation={annotation} />
      <TimeField state={state} annotation={annotation} />
      <AnnotationColorPicker annotation={annotation} />
      {annotation.metadata && <AnnotationMetadataViewer metadata={annotation.metadata} />}
      <PreviewInRoom
        signals={annotation.signalSet.signals}
        preview={state.preview}
        create={() => state.createPreview(annotation)}
        dispose={() => state.dispose()}
      />
      <Buttons>
        <StandardButton
          text={goTo}
          title={goTo}
          icon="vki-jump-arrow"
          aria-label="go to annotation button"
          onClick={() => state.access.navigateToAnnotation(annotation)}
        />
        <StandardButton
          text={remove}
          title={remove}
          icon="vki-trash"
          intent="destructive"
          aria-label="remove annotation button"
          disabled={!annotation.canBeDeleted}
          disabledReason={localise(
            'annotation-properties.remvoeAnnotationDisabled',
            'This is a stimulator annotation and cannot be modified or removed',
          )}
          onClick={() => state.onDeleteAnnotation()}
        />
      </Buttons>
    </Region>
  );
});

interface RowProps {
  annotation: Annotation;
}

/**
 * A fixed id, so that beginNaming can find the field from outside. This needs at most one such
 * view in a document.
 */
const kNameFieldId = 'name-of-annotation';

/** Whose properties are shown. */
export function beginNaming(page: Document): void {
  const field = page.getElementById(kNameFieldId);
  if (field) focusForTyping(field);
}

const NameRow = observer(function NameRow({ annotation }: RowProps) {
  const { name, createdDate = '' } = annotation;
  // A missing createdDate becomes an empty string, which parses to NaN, and comparing with NaN
  // gives false, so such an annotation does not take the focus. One without a name made 500 ms ago
  // does; after 2000 ms it no longer does.
  const isJustMade = !name && Date.now() - Date.parse(createdDate) < kJustMadeMs;
  const label = localise('annotation-properties.name', 'Annotation name');
  return (
    <Row>
      <RowLabel as="span">{localise('annotation-properties.namerow.label', 'Name:')}</RowLabel>
      <RowValue>
        <FocusInput
          id={kNameFieldId}
          ariaLabel={label}
          placeholder={label}
          isPrompt
          autoFocus={isJustMade}
          initialValue={name}
          onValueCommitted={text => canStillChange(annotation) && annotation.uaSetName(text)}
        />
      </RowValue>
    </Row>
  );
});

/**
 * Each tag is drawn with its index in annotation.tags as its id, and onDelete hands an index back.
 * Filtering or sorting the tags here would therefore make a deletion hit another tag.
 */
const TagsRow = observer(function TagsRow({ state, annotation }: RowProps & { state: ViewState }) {
  return (
    <Row topAlign>
      <TopRowLabel as="span">{localise('annotation-properties.tagrow.label', 'Tags:')}</TopRowLabel>
      <Tags
        tags={annotation.tags.map(({ name, type }, index) => convertToUITag(makeTag(name, type), String(index)))}
        suggestedTags={() => offerTags(state.access.tagSuggestions)}
        allowNew
        createTags
        placeholder={localise('annotation-properties.tagsrow.placeholder', 'Add tags describing the annotation')}
        onAdd={tag => state.onAddTag(tag, annotation)}
        onDelete={index => state.onDeleteTag(index, annotation)}
      />
    </Row>
  );
});

const ChannelList = observer(function ChannelList({ dataset, annotation }: RowProps & { dataset: Dataset }) {
  const value = getOptionValueFromSignalSetForAnnotationDropdown(annotation.signalSet);
  const options = getAnnotationSignalDropdownOptions(dataset, value);
  return (
    <Row>
      <RowLabel as="span">{localise('annotation-properties.signals.label', 'Signals:')}</RowLabel>
      <RowValue>
        <WideSelect
          options={options}
          value={value}
          ariaLabel={localise('annotation-properties.signals', 'Signals of the annotation')}
          onChange={({ target }) => {
            // Looked up by place in the same array that the dropdown was drawn from, so the two
            // must keep one order. With nothing chosen selectedIndex is -1, which gives undefined,
            // and that is passed on to the conversion.
            const option = options[target.selectedIndex]?.value;
            annotation.uaSetSignalSet(getSignalSetFromAnnotationDropdownOption(dataset, option));
          }}
        />
      </RowValue>
    </Row>
  );
});

const TimeField = observer(function TimeField({ state, annotation }: RowProps & { state: ViewState }) {
  // Speaks for the active annotation and the time last typed for it, not for the stored time.
  const { valid, message } = state.timeInputValidity;
  // Has only a cleanup, and with no dependencies it runs when the field goes away, not between
  // renders. Without it a refused time would stay in the state, and its message would be back when
  // the same annotation is shown again.
  useEffect(() => () => state.commit(), []);
  // The block index is the key of the input, so an annotation that moves to another block gets a
  // new input: its seconds then count from another start.
  return (
    <Row>
      <RowLabel as="span">{localise('annotation-properties.time.label', 'Start time:')}</RowLabel>
      <TimeInput
        key={String(annotation.tickPos.blockIndex)}
        valueInSeconds={annotation.secondsFromStartOfBlock}
        isValid={valid}
        error={message}
        disabled={!annotation.canBeMoved}
        ariaLabel={localise('annotation-properties.time', 'Time from the start of the block')}
        onChange={seconds => {
          // The annotation comes from the render and not from the state, so a time committed late
          // goes to the one it was typed for, provided it is still there with its recording.
          if (canStillChange(annotation)) state.setTime(seconds, annotation);
          // Read after setTime, so that it answers for the time just typed. After a time that was
          // applied it is empty, because commit has cleared the typed one.
          return state.timeInputValidity.message;
        }}
      />
    </Row>
  );
});

/**
 * The annotation holds a number, not a color: an index into the selector's colors. The list row
 * looks up the color of its icon by the same index.
 */
const AnnotationColorPicker = observer(function AnnotationColorPicker({ annotation }: RowProps) {
  return (
    <Row>
      <RowLabel as="span">{localise('annotation-properties.color.label', 'Color:')}</RowLabel>
      <ColorPicker
        colors={getAllColorSelectorColors()}
        selectedIndex={annotation.colorIndex}
        popupTitle={localise('annotation-properties.color.title', 'Annotation color')}
        hoverText={localise('annotation-properties.color.edit', 'Edit annotation color')}
        onChange={colorIndex => annotation.uaSetColorIndex(colorIndex)}
      />
    </Row>
  );
});

/**
 * The value is shown as it stands, with prefix and units behind it; no scaling is done here, so it
 * must already fit its prefix.
 */
interface MetadataEntry {
  prefixedValue: number | string;
  units?: string;
  prefix?: UnitPrefix;
}

/**
 * Flattens two levels, category and then name, into one table: two names in a first category and
 * one in a second give three rows in that order. The category is not shown but is part of the key,
 * as the same name may occur in two categories.
 */
const AnnotationMetadataViewer = ({ metadata }: { metadata: NonNullable<Properties['metadata']> }) => (
  <Table>
    <tbody>
      {Object.entries(metadata).flatMap(([category, entries]) =>
        Object.entries(entries).map(([name, entry]) => (
          <AnnotationMetadataTableRow key={`${category} ${name}`} name={name} entry={entry} />
        )),
      )}
    </tbody>
  </Table>
);

const AnnotationMetadataTableRow = ({ name, entry }: { name: string; entry: MetadataEntry }) => {
  // Units decide whether anything follows the value: a prefix without units is not shown. With 5,
  // a prefix name of "m" and units of "V" the cell reads 5 mV.
  const { prefixedValue, units, prefix } = entry;
  // Tested against undefined and not for being falsy, so an enum value of 0 is still looked up.
  const prefixName = prefix === undefined ? '' : kUnitPrefixes.getPrefixNameForEnum(prefix);
  return (
    <tr>
      <th scope="row">{name}</th>
      <td>
        {prefixedValue}{' '}
        <span>{units && localise('annotation-properties.metadata.units', ' ${0}${1}', prefixName, units)}</span>
      </td>
    </tr>
  );
};

/**
 * The role makes the view a landmark, which the aria-label given to it then names.
 */
const Region = styled(Rows).attrs({ role: 'region' })`
  flex: 1;
`;

const Buttons = styled.div`
  display: flex;
  flex-wrap: wrap;
  justify-content: flex-end;
  gap: 8px;
`;

const WideSelect = styled(SelectDropdown)`
  width: 100%;
`;

/**
 * Its colors are read from the theme when it renders, so the table follows a change of theme.
 */
const Table = styled.table`
  border-collapse: collapse;
  font-size: 12px;

  th,
  td {
    padding: 4px 6px;
    border-bottom: 1px solid ${({ theme }) => theme.dialogSeparatorColor};
    font-weight: 400;
    text-align: left;
  }
  th {
    color: ${({ theme }) => theme.textColor(2)};
  }
`;
