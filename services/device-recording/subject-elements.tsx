/** The small pieces that the properties of a recording show its subjects with. */
import type { RGB } from 'libs/color/utility';
import { Row, RowLabel } from 'libs/components/forms/form-rows';
import { StyledRadioButton } from 'libs/components/forms/styled-radio-button';
import { InlineWarning } from 'libs/components/inline-warning';
import { SignalBadge } from 'libs/components/signal-badge';
import { Text } from 'libs/components/text/text';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useId } from 'react';
import type { RecordingPropertiesModel } from './recording-properties-model';

/**
 * Just what a chip shows. A Signal fits by its shape, so SubjectBox can pass its signals as they
 * are.
 */
export interface SubjectSignal {
  readonly displayName: string;
  readonly color: RGB;
  readonly isCalculated: boolean;
}

/**
 * One subject, or one for each signal. Nothing where that makes no difference. Before the first device has brought its signals
 * it only keeps its place, or what stands below would move under the pointer.
 */
export const SubjectRadioButtons = observer(function SubjectRadioButtons({
  model: { dataset, isOnItsWay, onceThere },
}: {
  model: RecordingPropertiesModel;
}) {
  // Ties the two buttons together and the label to the group; a fixed text would join them with
  // the buttons of another such row on the page.
  const id = useId();
  const numSignals = dataset?.signals.recorded.length ?? 0;
  // One signal: no row. None yet, but a dataset or one on its way: the row is there but hidden,
  // and cannot be focused either. Two or more: it shows.
  if (numSignals === 1 || !(dataset || isOnItsWay)) return null;
  const visibility = numSignals === 0 ? 'hidden' : undefined;
  // Without a dataset neither choice is checked, as undefined equals neither true nor false. The
  // change goes through onceThere and uses the recording that it hands over, because the dataset
  // of this render may still be missing.
  const option = (label: string, multiple: boolean) => (
    <Choice>
      <StyledRadioButton
        radioGroup={id}
        value={label}
        checked={dataset?.subjects.multiSubject === multiple}
        onChange={() => onceThere(({ recording }) => void recording?.dataset.subjects.uaSetMultiSubject(multiple))}
      />
      {label}
    </Choice>
  );
  return (
    <Row topAlign role="radiogroup" aria-labelledby={`${id} label`} style={{ visibility }}>
      <RowLabel as="span" id={`${id} label`}>
        Subjects
      </RowLabel>
      <Choices>
        {option('Same subject on all signals', false)}
        {option('Multiple subjects', true)}
      </Choices>
    </Row>
  );
});

const kNoSignals = [
  'No signals selected.',
  'Add one or more signals to the subjects, otherwise closing Multiple subject setup will remove this subject from the recording.',
];

export const SubjectElems = observer(function SubjectElems({
  subjectSignals,
}: {
  subjectSignals: readonly SubjectSignal[];
}) {
  if (subjectSignals.length === 0) return <InlineWarning showWarning title="" messages={kNoSignals} />;
  // The display name is the key, so it has to be unique among the signals passed in.
  return subjectSignals.map(({ displayName, color, isCalculated }) => (
    <MultiSubjectSignal key={displayName} title={displayName}>
      <SignalBadge title={displayName} signalColor={color} isCalculated={isCalculated} componentSize="small" />
      <EllipsisOverflowText relativeSize={-2}>{displayName}</EllipsisOverflowText>
    </MultiSubjectSignal>
  ));
});

/**
 * Long names are cut off at the width of the row instead of widening it.
 */
export const MultiSubjectSignal = styled.div`
  display: flex;
  align-items: center;
  box-sizing: border-box;
  max-width: 100%;
  height: 18px;
  margin-right: 4px;
  padding: 0 4px 0 2px;
  overflow: hidden;
  border: 1px solid ${({ theme }) => theme.panelBorder};
  border-radius: 2px;
`;

/**
 * The ellipsis needs the hidden overflow and the single line together. The 13 px fit into the 16
 * px that the chip's height of 18 px leaves between its borders.
 */
export const EllipsisOverflowText = styled(Text)`
  height: 13px;
  overflow: hidden;
  line-height: 13px;
  text-overflow: ellipsis;
  white-space: nowrap;
`;

const Choices = styled.div`
  display: flex;
  flex-direction: column;
  gap: 6px;
  padding-top: 2px;
`;

/**
 * A label around the button, so that a press on the words chooses it too.
 */
const Choice = styled.label`
  display: flex;
  align-items: center;
  gap: 6px;
  cursor: pointer;
`;
