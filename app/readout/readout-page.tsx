/** The page of a readout window. All that it shows comes from the main window. */
import { startFedPage } from 'libs/window-manager/child-window/fed-page';
import { getWindowManager } from 'libs/window-manager/window-manager';
import {
  kReadoutDataKey,
  kReadoutResetFontSizeKey,
  kReadoutSettingsKey,
  type ReadoutData,
} from 'services/project-readouts/readout-messages';
import { Readout } from './readout';
import { ReadoutModel } from './readout-model';

const model = new ReadoutModel(data => getWindowManager().sendDataToMain({ dataKey: kReadoutSettingsKey, data }));

startFedPage(<Readout model={model} />, ({ dataKey, data }) => {
  if (dataKey === kReadoutDataKey) model.set(data as ReadoutData);
  else if (dataKey === kReadoutResetFontSizeKey) model.clearFontSizeCache();
});
