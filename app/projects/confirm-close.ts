import { type BusyActivity, type BusyDetails, IBusyChecker, promptClose } from 'libs/busy';
import { instances } from 'libs/factory';
import { localise } from 'libs/localisation/localise';

let lastAnswer: Promise<unknown> = Promise.resolve();
let numAsking = 0;
let isProgramEnding = false;
let answerAll = () => {};
let programEnds = untilAnswered();

function untilAnswered(): Promise<false> {
  return new Promise(resolve => {
    answerAll = () => resolve(false);
  });
}

/** Somebody is being asked, perhaps behind another window. */
export const isConfirmingClose = (): boolean => numAsking > 0;

/**
 * The program ends, whatever is open then: all questions are answered with no, also those to come. Returns what lets them be asked again,
 * for a program that stays.
 */
export function endQuestions(): () => void {
  isProgramEnding = true;
  answerAll();
  return () => {
    isProgramEnding = false;
    programEnds = untilAnswered();
  };
}

/** Whether the open project may close: nothing is at work on it, or the user wants to stop all that is. */
export const confirmClose = (): Promise<boolean> => askInTurn(askAboutWork);

/** Whether it may close though it could not be saved. */
export const confirmLoss = (projectName: string): Promise<boolean> =>
  askInTurn(() =>
    promptClose({
      title: localise('close-warning.unsaved.title', 'Changes are not saved'),
      message: localise(
        'close-warning.unsaved.message',
        'Changes in “${0}” could not be saved. Go on without them?',
        projectName,
      ),
      detail: localise(
        'close-warning.unsaved.detail',
        'What was recorded can still be exported as HDF5: open the project again, then choose File > Export.',
      ),
      cancelButton: localise('close-warning.are-you-sure-you-want-to-close', 'Do not close the project'),
      closeButton: localise('close-warning.unsaved.close', 'Go on without them'),
    }),
  );

/** Whoever asks while another question is open gets his turn after that, since it may change what there is to ask. */
async function askInTurn(ask: () => Promise<boolean>): Promise<boolean> {
  numAsking++;
  const answer = Promise.race([lastAnswer.then(() => !isProgramEnding && ask()), programEnds]);
  lastAnswer = answer.catch(() => {});
  try {
    return await answer;
  } finally {
    numAsking--;
  }
}

/**
 * While a question is shown other work may begin or end, so each answer is followed by another look; nothing is stopped before
 * the last one.
 */
async function askAboutWork(): Promise<boolean> {
  const agreed = new Set<BusyActivity>();
  for (;;) {
    const busy = instances(IBusyChecker).flatMap(checker => [...checker.listBusy()]);
    const next = busy.find(([, { blocks }]) => blocks) ?? busy.find(([activity]) => !agreed.has(activity));
    if (!next) return stopAll(busy.map(([, details]) => details));
    const [activity, details] = next;
    if (!(await promptToStop(details))) return false;
    agreed.add(activity);
  }
}

async function promptToStop(details: BusyDetails): Promise<boolean> {
  const isConfirmed = await promptClose({
    cancelButton: details.blocks
      ? localise('close-warning.waiting-for-blocking-tasks-cannot-close', 'Cannot close until tasks complete')
      : localise('close-warning.are-you-sure-you-want-to-close', 'Do not close the project'),
    ...details,
  });
  return isConfirmed && !details.blocks;
}

async function stopAll(busy: readonly BusyDetails[]): Promise<boolean> {
  const unstoppable = busy.find(({ interrupt }) => !interrupt?.());
  if (!unstoppable) return true;
  await promptClose({
    blocks: true,
    message: unstoppable.message,
    detail: 'Unable to close until tasks complete.',
    cancelButton: localise(
      'close-warning.waiting-for-blocking-tasks-cannot-close',
      'Cancel failed - cannot close until tasks complete',
    ),
  });
  return false;
}
