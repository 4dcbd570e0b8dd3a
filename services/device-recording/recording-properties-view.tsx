import { makeTag, offerTags, tagsAreEqual } from 'libs/chart-dataset/tags';
import { FieldRefusal, RefusableValue } from 'libs/components/field-refusal';
import { FocusInput } from 'libs/components/focus-input';
import { Row, RowLabel, Rows, RowValue, TopRowLabel } from 'libs/components/forms/form-rows';
import { StandardButton } from 'libs/components/standard-buttons';
import { Tags } from 'libs/components/tags/tags';
import { StyledText } from 'libs/components/text/styled-text';
import { localise } from 'libs/localisation/localise';
import { generateUUID } from 'libs/utility/uuid';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useRef } from 'react';
import type { RecordingPropertiesModel } from './recording-properties-model';
import { MultipleSubjectsRow, SameSubjectOnAllChansControlSet } from './subject-controls';
import { SubjectRadioButtons } from './subject-elements';

interface RecordingPropertiesViewProps {
  model: RecordingPropertiesModel;
  /** Below the recording's own properties. */
  children?: ReactNode;
}

export const kRecordingPropertiesTitle = 'Recording Properties';

export const RecordingPropertiesView = observer(function RecordingPropertiesView({
  model,
  children,
}: RecordingPropertiesViewProps) {
  const { owner, dataset, isOnItsWay, onceThere, options, existingRecordingPath } = model;
  // Another recording has fields of its own; one that gets another name keeps them, and the focus. A new one takes over those that
  // are there when the user asks for it: his next press may be on its way to one of them.
  const fields = useRef({ owner, key: generateUUID() });
  if (fields.current.owner !== owner) {
    fields.current = { owner, key: isOnItsWay ? fields.current.key : generateUUID() };
  }
  if (!owner) {
    return (
      <StyledText styleName="Paragraph">
        {localise('recording-properties.none', 'Choose a recording to see its properties.')}
      </StyledText>
    );
  }
  const tags = dataset?.metadata.tags ?? [];
  return (
    <Properties key={fields.current.key} role="region" aria-label={kRecordingPropertiesTitle}>
      <RecordingName model={model} />
      <Row>
        <RowLabel as="span">Location</RowLabel>
        <Path title={existingRecordingPath}>
          <bdi>{existingRecordingPath}</bdi>
        </Path>
      </Row>
      {(dataset || isOnItsWay) && (
        <Row topAlign>
          <TopRowLabel as="span">Tags</TopRowLabel>
          <Tags
            tags={tags.map((tag, index) => ({ ...tag, id: `${tag.name} ${index}` }))}
            suggestedTags={() => offerTags(options.recordingTagSuggestions)}
            onAdd={({ name, type }) => {
              const tag = makeTag(name, type || undefined);
              onceThere(({ recording }) => {
                const { metadata } = recording?.dataset ?? {};
                if (!metadata?.tags.some(other => tagsAreEqual(other, tag))) void metadata?.uaAddTag(tag);
              });
            }}
            onDelete={index => {
              const tag = tags[index];
              if (tag) onceThere(({ recording }) => void recording?.dataset.metadata.uaRemoveTag(tag));
            }}
          />
        </Row>
      )}
      <SubjectRadioButtons model={model} />
      {dataset?.subjects.multiSubject ? (
        <MultipleSubjectsRow key={isOnItsWay ? 'closed' : 'own'} model={model} /> // its list is of one recording
      ) : (
        (dataset || isOnItsWay) && <SameSubjectOnAllChansControlSet model={model} />
      )}
      <Row>
        <StandardButton
          text={localise('recording-properties.delete', 'Delete recording')}
          title={localise('recording-properties.delete.title', 'Remove this recording from the project')}
          icon="vki-trash"
          intent="destructive"
          disabled={!model.canDeleteRecording}
          disabledReason={localise(
            'recording-properties.delete.disabled',
            'a recording is sampling, or a schedule uses this one',
          )}
          onClick={() => model.deleteRecording()}
        />
      </Row>
      <OfChart inert={isOnItsWay}>{children}</OfChart>
    </Properties>
  );
});

const RecordingName = observer(function RecordingName({ model }: { model: RecordingPropertiesModel }) {
  const { nameTrouble } = model;
  return (
    <Row>
      <RowLabel as="span">Name</RowLabel>
      <RefusableValue>
        <FocusInput
          ariaLabel={localise('recording-properties.name', 'Recording name')}
          initialValue={model.getRecordingName ?? ''}
          isInvalid={nameTrouble !== undefined}
          commitOnUnmount={false}
          onValueChanged={name => model.setRecordingName(name)}
          onValueCommitted={name => model.setRecordingName(name, true)}
          onKeyDown={({ key }) => key === 'Enter' && !nameTrouble && model.commitRecordingName()}
          onLostFocus={() => {
            model.commitRecordingName();
            return true;
          }}
        />
        <FieldRefusal message={nameTrouble} />
      </RefusableValue>
    </Row>
  );
});

/** Closer together in a low window, where the last row would be cut off otherwise. */
const Properties = styled(Rows)`
  gap: clamp(4px, 1vh - 4px, 8px);
`;

/** Until the new recording is there, the chart is that of another one. */
const OfChart = styled.div`
  display: contents;
`;

/** On one line. Of a long path the beginning is left out, which all recordings of the project share. */
const Path = styled(RowValue)`
  overflow: hidden;
  direction: rtl;
  text-align: left;
  text-overflow: ellipsis;
  white-space: nowrap;
`;
