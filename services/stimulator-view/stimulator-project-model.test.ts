import type { RecordingAction } from 'libs/varn-project/project-events';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { expect, test, vi } from 'vitest';
import { StimulatorModel } from './stimulator-model';
import { StimulatorProjectModel } from './stimulator-project-model';
import { openStimulator } from './testing/protocols';
import { getStimulatorModel, hasUnreadableStimulator } from './util/stimulator-model-access';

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

test('a new recording with the settings of another one has its protocols, for itself', async () => {
  const { recording, model, outputs, dispose } = await openStimulator();
  await model.uaCreateNewProtocol();
  const [protocol] = model.protocols;
  await protocol!.uaTieOutput(outputs[0]!);
  await protocol!.uaEnable();
  const { recording: copy, rootStorage } = recording.zorbelRecording!.clone(false, 'Copy');
  const clone = await recording.clone({ newName: 'Copy', zorbelRecording: copy! });
  await clone.completeEffects();
  const copied = StimulatorModel.fromId('0', undefined, clone);
  expect([copied === getStimulatorModel(clone), copied.recording === clone, copied.write()]).toEqual([
    true,
    true,
    model.write(),
  ]);
  expect(copied.protocols[0]!.isActive).toBe(true);
  await clone.dispose();
  rootStorage?.release();
  await dispose();
});

test.each([
  ['CreateRecordingAction', false],
  ['AddRecordingToProjectAction', true],
] as const)('protocols that cannot be read stay with %s: %s', async (type, stay) => {
  const { recording, model, dispose } = await openStimulator();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const stored = model.write();
  vi.spyOn(model, 'write').mockReturnValue({ ...stored, protocolMap: { 0: { version: 9999 } } } as never);
  const { recording: copy, rootStorage } = recording.zorbelRecording!.clone(false, 'Copy');
  const clone = await recording.clone({ newName: 'Copy', zorbelRecording: copy! });
  await clone.completeEffects();
  expect(hasUnreadableStimulator(clone)).toBe(true);
  const stimulators = new StimulatorProjectModel(partialImpl<FullProject>({}));
  stimulators.onAction({ type, recording: clone }, { type: 'do' });
  expect(hasUnreadableStimulator(clone)).toBe(stay);
  stimulators.disposeStimulatorModel(clone);
  await clone.dispose();
  rootStorage?.release();
  await dispose();
});
