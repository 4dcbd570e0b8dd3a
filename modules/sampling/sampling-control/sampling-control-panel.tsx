/** The content of the sampling control window, whose model lives in the main window. */
import './quick-annotations-widget';
import 'services/stimulator-view/components/sampling-control/stimulator-control-widget';
import { Icon } from 'libs/components/icon';
import { Text } from 'libs/components/text/text';
import { instances } from 'libs/factory';
import { localise } from 'libs/localisation/localise';
import { getProject, setGlobalProjectInstance } from 'libs/varn-project/project-access';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { Recording } from 'libs/varn-recordings/recording';
import styled, { useTheme } from 'libs/varn-styled-components';
import { WindowFrame, WindowResizeIndicator, WindowTitleBar } from 'libs/window-manager/components/window-components';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { SamplingButtonVM } from 'services/toggle-sampling-view-button/sampling-button-vm';
import { StartSamplingButton } from 'services/toggle-sampling-view-button/start-sampling-button';
import { getShell } from 'shell/page/current-shell';
import { ISamplingControlWidget, type SamplingControlWidgetPlugin } from '../sampling-control-widget';
import { NoWidgets, SamplingControlSettingsButton } from './widgets-settings';

/**
 * What the window needs from its model. Widgets are known here by name: the model tells which
 * exist, in what order, and which are hidden, while the components are looked up in the window
 * itself.
 */
export interface SamplingControlPanelModel {
  readonly project: FullProject;
  /** In the order in which they are shown. */
  readonly widgets: readonly SamplingControlWidgetPlugin[];
  /** By name. */
  readonly hiddenWidgets: { has(name: string): boolean };
  /**
   * Flips the state, so hiding and showing go through the same call.
   */
  toggleWidgetVisibility(name: string): void;
}

const kTitleId = 'Sampling control title';

/** Closes the window when there is no active recording any more. */
export const SamplingControlPanel = observer(function SamplingControlPanel({
  model,
}: {
  model: SamplingControlPanelModel;
}) {
  const theme = useTheme();
  // Held here because two places open the settings: the button in the title bar, and the one shown
  // when the widgets are hidden.
  const [settingsAreOpen, setSettingsAreOpen] = useState(false);
  // The initialiser runs once per mount, so the instances stay the same between renders. They are
  // those registered in this window, through the imports at the top, and not the objects in the
  // model's list.
  const [ownWidgets] = useState(() => instances(ISamplingControlWidget));
  const { project } = model;
  // May be undefined for a render before the window closes, hence the optional access to the
  // recording further down.
  const recording = project.getActiveRecording();
  // Closing is a side effect and so waits until after the render. It also covers a window that is
  // opened with no active recording.
  useEffect(() => {
    if (!recording) getShell().close();
  }, [recording]);
  // The panels inside call getProject() rather than taking the project as a prop. The comparison
  // avoids setting the same project twice.
  useEffect(() => {
    // What runs in this window asks for the project as it does in the main window.
    if (getProject() !== project) setGlobalProjectInstance(project);
  }, [project]);

  // Keeps the model's order and drops the hidden names. With widgets A, B and C and B hidden, the
  // result is A, C; with the three hidden it is empty, and the offer to choose widgets takes their
  // place.
  const shownNames = model.widgets.map(({ name }) => name).filter(name => !model.hiddenWidgets.has(name));
  return (
    <WindowFrame>
      <WindowTitleBar
        title={localise('sampling-control.windowtitle', 'Sampling Control')}
        iconId="vki-sampling-control"
        id={kTitleId}
        isFocused
        onCloseButtonClick={() => getShell().close()}
        additionalUIComponents={
          <SamplingControlSettingsButton model={model} isOpen={settingsAreOpen} setIsOpen={setSettingsAreOpen} />
        }
      />
      <Content aria-labelledby={kTitleId}>
        <WindowResizeIndicator />
        <RecordingLine>
          <Icon iconId="vki-datawave-1" size="medium" color={theme.textColor(4)} />
          <RecordingName relativeSize={4} forceSingleLine>
            {recording?.dataset.metadata.name}
          </RecordingName>
          {recording && <StyledSamplingButton vm={new SamplingButtonVM(recording as Recording)} />}
        </RecordingLine>
        <Widgets>
          {shownNames.length === 0 && <NoWidgets setIsOpen={setSettingsAreOpen} />}
          {shownNames.map(name => {
            // Joins the two lists by name. A name that has no widget registered in this window
            // renders nothing, but still counts as shown, so the empty state doesn't appear for
            // it.
            const Widget = ownWidgets.find(widget => widget.name === name)?.component;
            return Widget && <Widget key={name} />;
          })}
        </Widgets>
      </Content>
    </WindowFrame>
  );
});

/**
 * A flex item won't shrink below its content by default. The zero minimum height lets this column
 * stay within the window, so that the widgets scroll instead of overflowing it.
 */
const Content = styled.main`
  position: relative;
  display: flex;
  flex: 1;
  flex-direction: column;
  min-height: 0;
`;

/** They scroll below what starts and stops the recording. */
const Widgets = styled.div`
  display: flex;
  flex: 1;
  flex-direction: column;
  min-height: 0;
  overflow: hidden auto;
  ${({ theme }) => theme.getNarrowThemedScrollbarCss()}
`;

/**
 * Doesn't shrink, so the recording's name and the sampling button keep their height however many
 * widgets follow.
 */
const RecordingLine = styled.div`
  display: flex;
  flex: none;
  align-items: center;
  gap: 8px;
  padding: 10px;
`;

/** It stands alone here, and has all its corners. */
const StyledSamplingButton = styled(StartSamplingButton)`
  & > button {
    border-radius: 4px;
  }
`;

/**
 * Takes the free width, which pushes the sampling button to the far end of the line.
 */
const RecordingName = styled(Text)`
  flex: 1;
`;
