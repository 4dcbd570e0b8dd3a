/** The button of the application toolbar that shows or hides a view. */
import { kOncePerGesture } from 'libs/components/presses';
import { RightSidebarToolsSeparator } from 'libs/components/right-sidebar-toolstrip-separator';
import { BorderlessButton } from 'libs/components/standard-buttons';
import { HelpContent, hoverHelp } from 'libs/varn-help';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';

/** The project model that shows one view. */
export interface ToggledView {
  readonly viewVisible: boolean;
  readonly canToggleViewVisible: boolean;
  uaSetViewVisible(visible: boolean): unknown;
}

interface ToggleViewToolbarButtonProps {
  project?: FullProject;
  getProjectModel: (project?: FullProject) => ToggledView | undefined;
  /** Such as "chart view". */
  viewName: string;
  iconClass: string;
  /** A line above the button. */
  separator?: boolean;
}

/** Takes no room while the project has no such view. */
export const ToggleViewToolbarButton = observer(function ToggleViewToolbarButton({
  project,
  getProjectModel,
  viewName,
  iconClass,
  separator,
}: ToggleViewToolbarButtonProps) {
  const model = getProjectModel(project);
  if (!model) return null;
  const { viewVisible, canToggleViewVisible } = model;
  const help = (
    <HelpContent
      title={`Toggle the ${viewName}`}
      content={[{ icon: 'click', content: `Single click to show or hide the ${viewName}` }]}
    />
  );
  return (
    <Column>
      {separator && <RightSidebarToolsSeparator />}
      <BorderlessButton
        {...hoverHelp(help)}
        {...kOncePerGesture}
        size="toolbar"
        icon={iconClass}
        aria-label={`Toggle ${viewName}`}
        title={`${viewVisible ? 'Hide' : 'Show'} ${viewName}`}
        isToggledOn={viewVisible}
        disabled={!canToggleViewVisible}
        onClick={() => model.uaSetViewVisible(!viewVisible)}
      />
    </Column>
  );
});

const Column = styled.div`
  display: flex;
  flex-direction: column;
  margin: 2px;
`;
