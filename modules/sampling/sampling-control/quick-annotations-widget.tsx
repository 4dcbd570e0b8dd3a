/** The part of the sampling control window that marks moments: with a preset, or with a name that is typed. */

import { Separator } from 'libs/components/forms/separator';
import { is } from 'libs/factory/index';
import { localise } from 'libs/localisation/localise';
import { getProject } from 'libs/varn-project/project-access';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { getActiveRecording } from 'libs/varn-recordings/active-recording';
import { observer } from 'mobx-react-lite';
import { ISamplingControlWidget } from '../sampling-control-widget';
import { AddAnnotationsControlPanel } from './add-annotations-control-panel';
import { EditAnnotationControlPanel } from './edit-annotation-control-panel';
import { PresetAnnotationControlPanel } from './preset-annotation-control-panel';
import { SamplingControlWidget, WidgetTitleBar, WidgetTitleBarIcon, WidgetTitleBarText } from './widget-frame';

/**
 * Given to the title bar as its id and to the frame as its label, which is how the section gets
 * its accessible name. The two must stay equal.
 */
const kTitleId = 'quick-annotations-title';

/**
 * Presets come first, then the controls for a new annotation, then the one added last. The last
 * panel is handed the active recording, while the other two look up what they need from the open
 * project.
 */
export const QuickAnnotationsWidget = observer(function QuickAnnotationsWidget() {
  const project = getProject() as FullProject | undefined;
  if (!project) return null;
  return (
    <SamplingControlWidget labelledBy={kTitleId}>
      <div id="sampling-control-content" data-testid="sampling-control-container">
        <WidgetTitleBar id={kTitleId}>
          <WidgetTitleBarIcon iconId="vki-annotation-add" />
          <WidgetTitleBarText>
            {localise('edit-annotation-control.render.edit', 'Quick Annotations')}
          </WidgetTitleBarText>
        </WidgetTitleBar>
        <PresetAnnotationControlPanel />
        <Separator />
        <AddAnnotationsControlPanel />
        <EditAnnotationControlPanel recording={getActiveRecording(project)} />
      </div>
    </SamplingControlWidget>
  );
});

/**
 * The decorator registers the class as a sampling control widget when this module loads, which is
 * why other modules import it for its effect alone.
 */
@is(ISamplingControlWidget)
export class QuickAnnotations {
  /**
   * Serves as the key by which the window finds the component and remembers whether it is hidden,
   * so it isn't localised.
   */
  readonly name = 'Quick Annotations';
  readonly priority = 10;
  readonly component = QuickAnnotationsWidget;
}
