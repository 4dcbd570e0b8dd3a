/** The recording that the user works with. */

import { localise } from 'libs/localisation/localise';
import type { ComingRecording } from 'libs/varn-project/coming-recording';
import { getProject } from 'libs/varn-project/project-access';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { runInAction } from 'mobx';
import type { Recording } from './recording';

/** The one that the chart shows, or would show when it is open. */
export const getActiveRecording = (
  project: Pick<FullProject, 'getActiveRecording'> | undefined,
): Recording | undefined => project?.getActiveRecording() as Recording | undefined;

/** The same, while the chart is open. */
export const getShownRecording = (
  project: Pick<FullProject, 'anyActiveChartView'> | undefined,
): Recording | undefined => project?.anyActiveChartView?.recording as Recording | undefined;

/** Another one that goes on sampling with a unit of this one. A unit that is switched off here is not missed. */
export function findUserOfUnits({ deviceManager }: Recording): Recording | undefined {
  if (deviceManager.isSamplingAvailable) return undefined;
  const opened = (getProject()?.recordings.openedRecordings ?? []) as readonly Recording[];
  return opened.find(
    other => other.isSampling && !other.isBeingStopped && deviceManager.sharesHardwareWith(other.deviceManager),
  );
}

/**
 * What "Start" and "Stop", the one button and the one key, do at this moment. The next recording is a new one that is still on its
 * way: it starts as soon as it is there, unless the start is taken back.
 */
type MeaningOfStart = 'starts' | 'stops' | 'starts the next one' | 'takes back the start';

export function whatStartDoes(shown: Recording | undefined): MeaningOfStart {
  const coming = getComing();
  if (shown?.isSampling && !(shown.isBeingStopped && coming)) return 'stops';
  if (!coming) return 'starts';
  return coming.startPressedAt === undefined ? 'starts the next one' : 'takes back the start';
}

/** Whether they say "Stop". */
export const isStop = (meaning: MeaningOfStart): boolean => meaning === 'stops' || meaning === 'takes back the start';

function getComing(): ComingRecording | undefined {
  const newest = getProject()?.newestRecording;
  return newest?.isOnItsWay ? newest : undefined;
}

/** In milliseconds since 1970. */
let stoppedAt = 0;
let turnedAt = 0;
/** Once the clock was set back, nobody knows: then it does not count. */
const isBefore = (pressedAt: number, moment: number): boolean => pressedAt < moment && moment <= Date.now();

/** The program shows another recording by itself. Who has pressed before, in front of a busy window, did not mean that one. */
export function noteTurn(): void {
  turnedAt = Date.now();
}

/**
 * "Start" and "Stop" of the recording that is shown. Who has just asked for a new one starts that as soon as it is there, or nothing
 * when it cannot be made. Who presses "Stop" again, be it in front of a window that hangs, starts nothing, least of all a stimulus.
 * A start that cannot be carried out says why.
 * So no button for it is disabled by `canSample`, which is as old as the last look at the hardware.
 */
export async function startOrStop(
  shown: Recording | undefined,
  toggle: (recording: Recording) => unknown,
  pressedAt = Date.now(),
): Promise<void> {
  if (isBefore(pressedAt, turnedAt)) return;
  const coming = getComing();
  const meaning = whatStartDoes(shown);
  if (isStop(meaning)) {
    stoppedAt = Date.now();
    setStartPressed(coming, undefined);
    if (shown && meaning === 'stops') toggle(shown);
    return;
  }
  if (isBefore(pressedAt, stoppedAt)) return;
  const recording = coming ? await whenToStart(coming, pressedAt) : shown;
  if (!recording || recording.isSampling) return;
  const refusal = whyNotToStart(recording);
  if (refusal === undefined) {
    toggle(recording);
    return;
  }
  recording.sessionRecording.clearSamplingErrors();
  recording.sessionRecording.samplingFailed(refusal);
}

/** Nothing when it must not start any more: nobody would see it, or could stop it, after an undo or behind the error screen. */
async function whenToStart(coming: ComingRecording, pressedAt: number): Promise<Recording | undefined> {
  setStartPressed(coming, pressedAt);
  const recording = (await coming.made).unwrapOr(undefined) as Recording | undefined;
  const isSeen = getProject()?.recordings.openedRecordings.some(one => one === recording) && !getUIStore()?.anyAppError;
  return isSeen && coming.startPressedAt === pressedAt ? recording : undefined;
}

const setStartPressed = (coming: ComingRecording | undefined, pressedAt: number | undefined) =>
  runInAction(() => {
    if (coming) coming.startPressedAt = pressedAt;
  });

/** The engine would say the same of a unit in use, but look for hardware then, with which the other recording samples. */
function whyNotToStart(recording: Recording): string | undefined {
  if (recording.isWaitingForSearch) {
    return localise('start-recording.searching', 'The search for recording units has not ended yet. Start again then.');
  }
  recording.deviceManager.refreshSamplingAvailable();
  const user = findUserOfUnits(recording);
  return (
    user && localise('start-recording.in-use', '"${0}" is using the recording unit. Stop that one first.', user.name)
  );
}
