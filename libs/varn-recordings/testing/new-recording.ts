/** Recordings over the real engine with simulated units, in a window without its page. */
import type { TestEngine } from 'engine/testing/start-engine';
import { Dataset } from 'libs/chart-dataset/dataset';
import type { DevicesImpl } from 'libs/varn-devices/devices';
import { setGlobalProjectInstance } from 'libs/varn-project/project-access';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { ZorbelProjectImpl } from 'libs/zorbel/index';
import { setShell } from 'shell/page/current-shell';
import type { MessageBox, Shell } from 'shell/page/shell';
import { Recording } from '../recording';

export interface TestShell {
  /** Who keeps the computer awake. */
  readonly awake: Set<unknown>;
  /** Each answers with the button that `answer` names. */
  readonly boxes: MessageBox[];
  /**
   * Called anew for each box, so a test may replace it at any time. A promise keeps the box open
   * until it resolves.
   */
  answer: () => number | Promise<number>;
}

export function openTestShell(): TestShell {
  // A window that exists already is kept; otherwise the global object serves as one.
  (globalThis as { window?: unknown }).window ??= globalThis;
  const shell: TestShell = { awake: new Set(), boxes: [], answer: () => 0 };
  const messages = {
    send: (name: string, holder: unknown) => {
      // The set holds each holder once: one that blocks twice is released by a single unblock.
      if (name === 'blockPowerSaveMode') shell.awake.add(holder);
      if (name === 'unblockPowerSaveMode') shell.awake.delete(holder);
    },
    // Subscribing hands back a function to unsubscribe, as callers may want to call it. No message
    // ever arrives.
    on: () => () => {},
  };
  const messageBox = async (box: MessageBox) => {
    shell.boxes.push(box);
    return shell.answer();
  };
  setShell(partialImpl<Shell>({ messages, dialogs: { messageBox } }));
  return shell;
}

/** Its project holds it alone, or with others that are passed in. */
export async function newRecording(
  engine: TestEngine,
  devices: DevicesImpl,
  others: readonly Recording[] = [],
  settingsExist = false,
): Promise<Recording> {
  const { recording: zorbelRecording, rootStorage } = await new ZorbelProjectImpl(engine.folder).createNewRecording();
  const datasetSys = zorbelRecording?.getDatasetSys();
  if (!zorbelRecording || !datasetSys) throw new Error('The engine has made no recording');
  const recording = Recording.create(zorbelRecording, Dataset.fromSys(datasetSys), settingsExist, devices);
  rootStorage?.release();
  await recording.completeEffects();
  const openedRecordings = [...others, recording];
  // Looked up at each call, so a recording is found by the id that it has then.
  const get = (id: string) => openedRecordings.find(one => one.id === id);
  const otherThatSamples = ({ id }: Recording) => openedRecordings.find(one => one.id !== id && one.isSampling);
  // Each call replaces the project of the one before. Recordings made earlier must be passed in
  // `others`, or the project no longer finds them and otherThatSamples overlooks them while they
  // sample.
  setGlobalProjectInstance({
    recordings: { openedRecordings, get, otherThatSamples },
    getProjectModelById: () => undefined,
    getActiveRecording: () => undefined,
  });
  return recording;
}
