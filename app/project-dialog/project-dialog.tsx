/** Lists the user's projects, to be opened, found, upgraded or forgotten. Without an open project it stays until there is one. */
import { OtherRunsNotice } from 'app/projects/other-runs-notice';
import { PrimaryActionButton, SecondaryActionButton } from 'libs/components/action-buttons';
import { CloseButton } from 'libs/components/close-button';
import { ModalType } from 'libs/components/hoc/modal-size';
import { withModal } from 'libs/components/hoc/with-modal';
import { ListButton } from 'libs/components/list/components/list-button';
import { ListContainer } from 'libs/components/list/components/list-row';
import { VirtualRows } from 'libs/components/list/components/virtual-rows';
import { SearchField } from 'libs/components/search-field';
import { StyledText } from 'libs/components/text/styled-text';
import { localise } from 'libs/localisation/localise';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { kAppModalHeadingId } from 'libs/varn-state/components/app-modal-access';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { AppStatus } from 'libs/varn-state/varn-state-interfaces';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import type { ProjectDialogModel } from './project-dialog-model';
import { ProjectRow } from './project-row';

interface ModelProps {
  model: ProjectDialogModel;
}

/**
 * An estimate in pixels for VirtualRows. Nothing here holds a row to this height.
 */
const kRowHeight = 64;

/**
 * Reads nothing observable from the model itself, so typing in the search does not render it
 * again. The parts that do read such state are observers of their own.
 */
const Content = observer(function ProjectDialogContent({ model }: ModelProps) {
  return (
    <Column>
      <Header model={model} />
      <OtherRunsNotice projects={model.projectManager} />
      <ProjectList model={model} />
      <Footer>
        <SecondaryActionButton
          text={localise('project-dialog.open', 'Open Project...')}
          title={localise('project-dialog.open.title', 'Open a project or a project pack from a folder')}
          onClick={() => void model.openExistingProject()}
        />
        <PrimaryActionButton
          text={localise('project-dialog.new', 'New Project')}
          title={localise('project-dialog.new.title', 'Create a project in your projects folder')}
          onClick={() => void model.openNewProject()}
        />
      </Footer>
    </Column>
  );
});

/**
 * The Close button is missing only while the status is NoProject; without a UI store it is shown.
 * Reading the status here makes the button come and go with it while the dialog is open. The
 * search field is a component of its own, so a typed letter does not render the whole bar again.
 */
const Header = observer(function Header({ model }: ModelProps) {
  return (
    <Bar>
      <StyledText styleName="ModalTitle" id={kAppModalHeadingId}>
        {localise('project-dialog.title', 'Projects')}
      </StyledText>
      <Room />
      <ProjectsSearch model={model} />
      <ListButton
        icon="vki-refresh"
        title={localise('container.refresh-button.title', 'Refresh status of listed projects')}
        onClick={() => model.refreshFileStatusCache()}
      />
      {getUIStore()?.appStatus !== AppStatus.NoProject && (
        <CloseButton title="Close button" onClick={() => getAppModalAccess().dismissActiveModal()} />
      )}
    </Bar>
  );
});

/**
 * The text lives in the model and not in the field: each change goes through setSearch, which also
 * closes an open popover, and comes back as value.
 */
const ProjectsSearch = observer(function ProjectsSearch({ model }: ModelProps) {
  return (
    <SearchField
      width="220px"
      autoFocus
      value={model.search}
      placeholderText={localise('project-dialog.search', 'Search projects')}
      valueDidChange={text => model.setSearch(text)}
    />
  );
});

const ProjectList = observer(function ProjectList({ model }: ModelProps) {
  // State and not a ref, because the element does not exist during the first render. Setting it
  // renders once more, and VirtualRows then receives its scroller.
  const [scroller, setScroller] = useState<HTMLDivElement | null>(null);
  // Both lists are needed: an empty allProjects means that there is nothing to list, while an
  // empty visible list alone means that the search found nothing. Row keys are made from the path,
  // with the index added to repeats: A, B, A give 'A ', 'B ' and 'A 2'. So keys stay unique, and a
  // project listed once keeps its row when the search changes its position.
  const { allProjects, visibleProjectPaths: paths } = model;
  return (
    <Well ref={setScroller} listBorderStyle="top-and-bottom" aria-label={localise('project-dialog.list', 'Projects')}>
      {paths.length === 0 && (
        <Nothing styleName="Paragraph" overrides={{ intent: 'dim' }}>
          {allProjects.length === 0
            ? localise('project-dialog.none', 'The projects that you create or open are listed here.')
            : localise(
                'project-dialog.none-found',
                'No project has “${0}” in its name or folder.',
                model.search.trim(),
              )}
        </Nothing>
      )}
      <VirtualRows
        count={paths.length}
        estimatedHeight={kRowHeight}
        // A path may be listed twice.
        keyOf={index => `${paths[index]} ${paths.indexOf(paths[index]) === index ? '' : index}`}
        renderRow={index => <ProjectRow model={model} path={paths[index]} />}
        scroller={scroller}
      />
    </Well>
  );
});

/**
 * withModal adds the frame and the show property; Content itself takes only the model. The size is
 * fixed, so a long list has to scroll inside it.
 */
export const ProjectDialog = withModal(undefined, { type: ModalType.Centered, width: 760, height: 560 })(Content);

/**
 * Fills the height of the modal. The bars at the top and bottom keep their height and the list
 * takes what remains.
 */
const Column = styled.div`
  display: flex;
  flex-direction: column;
  height: 100%;
`;

/**
 * flex: none keeps the bar at 39 pixels however many rows the list has.
 */
const Bar = styled.div`
  display: flex;
  flex: none;
  align-items: center;
  gap: 8px;
  height: 39px;
  padding: 0 8px 0 16px;
`;

/**
 * Takes the height, gap and alignment from Bar. It has no Room element, so justify-content is what
 * moves the buttons to the right.
 */
const Footer = styled(Bar)`
  justify-content: flex-end;
  padding: 0 7px;
`;

/**
 * Takes up the free width between the title and the controls, which pushes the search field and
 * the buttons to the right edge.
 */
const Room = styled.span`
  flex: 1;
`;

/**
 * min-height: 0 lets the list become smaller than its rows, so that it cannot push the footer out
 * of the modal.
 */
const Well = styled(ListContainer)`
  flex: 1;
  min-height: 0;
`;

const Nothing = styled(StyledText)`
  padding: 16px;
`;
