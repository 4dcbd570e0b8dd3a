/** The tool of the chart that hides annotations and turns their names. */
import { IChartViewToolbarComponent } from 'libs/chart-pane/chart-view-toolbar-component';
import { BorderlessButton } from 'libs/components/standard-buttons';
import { is } from 'libs/factory/index';
import { localise } from 'libs/localisation/localise';
import { HelpContent, hoverHelp } from 'libs/varn-help/index';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { ChartProjectModel } from 'services/chart/chart-project-model';
import { getChartViewAccess } from 'services/chart/models/chart-view-access';

/**
 * Localised once, when the module loads. The button uses it both as its title and as its
 * accessible name.
 */
export const kToggleAnnotationsText = localise('annotation-display.toggle', 'Show or hide annotations');
export const kToggleAnnotationsHelp = (
  <HelpContent
    title={localise('annotation-display.help.title', 'Annotations')}
    content={[
      {
        icon: 'click',
        content: localise(
          'annotation-display.help',
          'Click to show annotations with upright or level names, or to hide them.',
        ),
      },
    ]}
  />
);

/** Hidden, with upright names, with level names, hidden. */
function stepAnnotationDisplay(chart: ChartProjectModel): void {
  // Both values are read before anything is set, so the branches go by the state at the click and
  // not by one that is half changed.
  const { showAnnotations, annotationLabelState } = chart.displayConfig;
  if (!showAnnotations) {
    // From hidden, the names start upright whatever label state was kept.
    chart.uaSetDisplayConfig('showAnnotations', true);
    chart.uaSetDisplayConfig('annotationLabelState', 'vertical');
  } else if (annotationLabelState === 'vertical') {
    chart.uaSetDisplayConfig('annotationLabelState', 'horizontal');
  } else if (annotationLabelState === 'horizontal') {
    chart.uaSetDisplayConfig('showAnnotations', false);
    chart.uaSetDisplayConfig('annotationLabelState', 'vertical');
  }
}

export const AnnotationDisplayToggleButton = observer(function AnnotationDisplayToggleButton({
  project,
}: {
  project?: FullProject;
}) {
  // The theme hook stands before the early return because React needs the same hooks in each
  // render, also in one without a chart view.
  const theme = useTheme();
  const chart = getChartViewAccess(project);
  if (!chart) return null;
  const { showAnnotations, annotationLabelState } = chart.displayConfig;
  // Ends the name of the icon. Being hidden comes first: with showAnnotations false and a label
  // state of 'horizontal' the icon is still vki-annotation-display-off.
  const state = !showAnnotations ? 'off' : annotationLabelState === 'horizontal' ? 'horizontal' : 'vertical';
  return (
    <span {...hoverHelp(kToggleAnnotationsHelp)}>
      <BorderlessButton
        icon={`vki-annotation-display-${state}`}
        title={kToggleAnnotationsText}
        aria-label={kToggleAnnotationsText}
        contentColor={showAnnotations ? theme.otherColor('accentHigh') : undefined}
        onClick={() => stepAnnotationDisplay(chart)}
      />
    </span>
  );
});

/**
 * Registers the button under the toolbar's interface. Place, priority and component are static, so
 * they can be read from the class without making an instance.
 */
@is(IChartViewToolbarComponent)
export class AnnotationDisplayTool {
  static readonly location = 'toolbar-middle-non-collapsible';
  static readonly priority = 60;
  static readonly Component = AnnotationDisplayToggleButton;
}
