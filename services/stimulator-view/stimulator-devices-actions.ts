import { StimulatorStartMode } from 'engine/protocol/enums';
import { localise } from 'libs/localisation/localise';
import { ActionType } from 'libs/undohistory/index';
import type { Recording } from 'libs/varn-recordings/recording';
import { z } from 'zod';
import type { StimulatorDevices } from './stimulator-devices';
import { stimulatorAction } from './util/stimulator-action';
import { getStimulatorModel } from './util/stimulator-model-access';
import { kStartModes } from './util/stimulator-types-and-utilities';

const Inputs = z.object({ oldStartMode: z.enum(StimulatorStartMode), startMode: z.enum(StimulatorStartMode) });

export const setStartModeAction = stimulatorAction({
  actionUuid: '2f0f8ab5-6a4e-4b0c-9a53-6f1d27b7c3c1',
  actionName: 'Set Stimulator Start Mode',
  undoableWhile: 'another recording samples',
  shownIn: 'list',
  actionType: ActionType.Stimulator,
  schema: Inputs,
  store(this: StimulatorDevices, startMode: StimulatorStartMode) {
    return { recording: this.recording, inputs: { oldStartMode: this.startMode, startMode } };
  },
  getTarget: ({ recording }: { recording: Recording }) => getStimulatorModel(recording).devices,
  do: ({ target, startMode }) => target.setStartMode(startMode),
  undo: ({ target, oldStartMode }) => target.setStartMode(oldStartMode),
  getDescriptions: ({ oldStartMode, startMode }) => ({
    short: localise('stimulator-devices.start-mode-action.short-description', 'Set stimulator start mode'),
    long: localise(
      'stimulator-devices.start-mode-action.long-description',
      "from '${0}' to '${1}'",
      kStartModes[oldStartMode],
      kStartModes[startMode],
    ),
  }),
});
