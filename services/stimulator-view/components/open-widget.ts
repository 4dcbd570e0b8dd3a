import { log } from 'libs/varn-log/log';
import { SamplingControlModel } from 'modules/sampling/sampling-control-model';

/** Shows a widget of the sampling control window, whether or not that is open. */
export function openWidget(widgetName: string): void {
  const model = SamplingControlModel.currentInstance;
  if (!model) log('Failed to open widget - SamplingControlModel instance does not exist.');
  else if (!model.widgets.some(({ name }) => name === widgetName)) {
    log(`Failed to open widget - requested widget ("${widgetName}") does not exist.`);
  } else if (model.hiddenWidgets.has(widgetName)) model.toggleWidgetVisibility(widgetName);
}
