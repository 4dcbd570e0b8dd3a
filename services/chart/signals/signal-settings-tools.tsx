/** Puts the settings of recorded signals, and what went wrong with them, into the toolbar of the chart. */

import { IChartViewToolbarComponent } from 'libs/chart-pane/chart-view-toolbar-component';
import { ControlRowBetweenItemSpacer } from 'libs/components/control-row';
import { is } from 'libs/factory/index';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { getShownRecording } from 'libs/varn-recordings/active-recording';
import type { Recording } from 'libs/varn-recordings/recording';
import { observer } from 'mobx-react-lite';
import { SamplingErrorPopupButton } from './sampling-error-popup-button';
import { SignalSettingsPopupButton } from './signal-settings-popup';

interface ToolProps {
  project?: FullProject;
}

const getRecording = ({ project }: ToolProps): Recording | undefined => getShownRecording(project);

/** Never folded away: the menu opens its popup as well. */
@is(IChartViewToolbarComponent)
export class SignalSettingsTool {
  static readonly location = 'toolbar-middle-non-collapsible';
  static readonly priority = 50;
  static readonly Component = observer(function SignalSettingsTool(props: ToolProps) {
    const recording = getRecording(props);
    if (!recording) return null;
    return (
      <>
        <ControlRowBetweenItemSpacer />
        <SignalSettingsPopupButton key={recording.id} recording={recording} />
      </>
    );
  });
}

@is(IChartViewToolbarComponent)
export class SamplingErrorTool {
  static readonly location = 'toolbar-right';
  static readonly priority = -10;
  static readonly Component = observer(function SamplingErrorTool(props: ToolProps) {
    const recording = getRecording(props);
    return (
      recording && (
        <SamplingErrorPopupButton
          key={recording.id}
          vm={recording.sessionRecording}
          canSample={() => recording.canSample}
        />
      )
    );
  });
}
