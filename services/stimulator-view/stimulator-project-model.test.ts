import type { RecordingAction } from 'libs/varn-project/project-events';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { expect, test } from 'vitest';
import { StimulatorProjectModel } from './stimulator-project-model';
import { openStimulator } from './testing/protocols';

test('a recording that leaves and comes back has its protocols in a new model', async () => {
  const { recording, model, dispose } = await openStimulator();
  await model.uaCreateNewProtocol();
  const project = partialImpl<FullProject>({});
  const stimulators = new StimulatorProjectModel(project);
  const shown = { recording: { id: 'another' } as { id: string } | undefined };
  let closed = 0;
  Object.defineProperties(stimulators, {
    stimulatorViewModel: { get: () => shown },
    closeView: { value: () => closed++ },
  });
  const tell = (type: RecordingAction['type'], phase: 'do' | 'undo' | 'redo') =>
    stimulators.onAction({ type, recording }, { type: phase });

  expect(stimulators.write()).toEqual({ _typeId_: 'StimulatorProjectModel' }); // stored
  const before = model.write();
  tell('CreateRecordingDefaultSettingsAction', 'do');
  expect(stimulators.findStimulatorModel(recording)).toBe(model);
  tell('CreateRecordingDefaultSettingsAction', 'undo');
  expect(closed).toBe(0);
  tell('CreateRecordingDefaultSettingsAction', 'redo');
  const second = stimulators.findStimulatorModel(recording);
  expect([second === model, second?.write()]).toEqual([false, before]);
  shown.recording = recording;
  tell('DeleteRecordingAction', 'do');
  expect(closed).toBe(1);
  tell('DeleteRecordingAction', 'undo');
  const third = stimulators.findStimulatorModel(recording);
  expect([third === second, third?.write()]).toEqual([false, before]);
  third?.dispose();
  await dispose();
});
