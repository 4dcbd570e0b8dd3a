/** The tab of the sidebar in which recordings are found and chosen. */
import { withHover } from 'libs/components/with-hover';
import { GroupNavigation } from 'libs/recordings-navigation/group-navigation';
import { GroupsContainer } from 'libs/recordings-navigation/groups-container';
import { HorizontalLayout } from 'libs/recordings-navigation/horizontal-layout';
import type { RecordingsListModel } from 'libs/recordings-navigation/recordings-list-model';
import { RecordingsSearch } from 'libs/recordings-navigation/recordings-search';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { NewRecordingButton } from './new-recording-button';
import { kRecordingsPanelTitle } from './project-manager-menu';

export const Recordings = observer(function Recordings({ model }: { model?: RecordingsListModel }) {
  return (
    <Region aria-labelledby={kRecordingsPanelTitle}>
      <ButtonRow>
        <NewRecordingButton />
      </ButtonRow>
      {model && <RecordingsList model={model} />}
    </Region>
  );
});

const RecordingsList = ({ model }: { model: RecordingsListModel }) => (
  <>
    <RecordingsSearch model={model.search} />
    <HorizontalLayout>
      <Navigation>
        <HoveredNavigation model={model} />
      </Navigation>
      <RecordingsNavigation model={model} />
    </HorizontalLayout>
  </>
);

const HoveredNavigation = withHover()(GroupNavigation);

export const RecordingsNavigation = GroupsContainer;

const Region = styled.section`
  display: flex;
  flex: 1;
  flex-direction: column;
  min-height: 0;
`;

const ButtonRow = styled.div`
  display: flex;
  flex: none;
  margin-bottom: 10px;
`;

const Navigation = styled.div`
  display: flex;
  flex: 0 0 128px;
  min-width: 0; /* long names are cut, and leave the recordings their room */
  min-height: 0;

  & > * > * {
    flex: 1;
    min-width: 0;
  }
`;
