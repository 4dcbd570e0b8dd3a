/** Popovers in which signals of a recording are taken out of the table. */
import { PopoverDialog } from 'libs/components/popover-dialog';
import { SignalBadge } from 'libs/components/signal-badge';
import { Text } from 'libs/components/text/text';
import { UISwitch } from 'libs/components/ui-switch';
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { TableDataAccess } from '../table/table-data-access';
import type { TableDatasetSubject } from '../table/table-dataset-subject';

export const kRecordingOptionsTitle = localise('table-subjects-column.recording-options.title', 'Recording options');

interface InclusionProps {
  dataAccess: TableDataAccess;
  subject: TableDatasetSubject;
}

export const RecordingSignalInclusion = (props: InclusionProps) => (
  <PopoverDialog intent="standard" title={kRecordingOptionsTitle}>
    <Signals {...props} />
  </PopoverDialog>
);

export const RecordingSubjectInclusion = (props: InclusionProps) => (
  <PopoverDialog intent="standard" title={props.subject.displayName}>
    <Signals {...props} />
  </PopoverDialog>
);

const Signals = observer(function Signals({ dataAccess, subject }: InclusionProps) {
  const { recordingId, name: subjectName } = subject;
  return (
    <>
      <Text lineHeightInEm={1.3}>
        {localise(
          'table-subjects-column.recording-options.description',
          'Turn a signal off to exclude it from analysis in this table.',
        )}
      </Text>
      <List>
        {dataAccess.getSignalsForTableDatasetSubject(subject).map(({ name, color }) => {
          const isIncluded = dataAccess.cellsAreIncluded(recordingId, subjectName, name);
          return (
            <Row key={name}>
              <UISwitch
                isOn={isIncluded}
                size="small"
                ariaIdentifier={name}
                title={name}
                onClick={() => dataAccess.uaSetCellInclusion(subject, name, !isIncluded)}
              />
              <SignalBadge signalColor={color} componentSize="xsmall" margin="0" />
              <span>{name}</span>
            </Row>
          );
        })}
      </List>
    </>
  );
});

const List = styled.div`
  max-height: 40vh;
  overflow: auto;
  border: 1px solid ${({ theme }) => theme.panelBorder};
  border-radius: 4px;
  background: ${({ theme }) => theme.listItemBackgroundColor};
  ${({ theme }) => theme.getNarrowThemedScrollbarCss()}
`;

const Row = styled.div`
  display: flex;
  align-items: center;
  gap: 8px;
  min-height: 26px;
  padding: 0 8px;
`;
