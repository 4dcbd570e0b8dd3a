/** Long-running activities name themselves here, so that nothing closes or updates the program under them unasked. */
import { is, register } from 'libs/factory';
import { localise } from 'libs/localisation';
import { getShell } from 'shell/page/current-shell';

/** What an activity says of its work, and the texts of the prompt that shows it. */
export interface BusyDetails {
  message: string;
  detail?: string;
  /** The application must not close until the activity ends. */
  blocks?: boolean;
  /** Asks the activity to stop; true when it could begin to. */
  interrupt?: () => boolean;
  title?: string;
  cancelButton?: string;
  closeButton?: string;
}

export interface BusyActivity {
  /** Nothing while the activity is idle. */
  isBusy(): BusyDetails | undefined;
}

export const IBusyActivity = register<BusyActivity>('IBusyActivity');
export const IBusyChecker = register<BusyChecker>('IBusyChecker');

let theChecker: BusyChecker | undefined;

/** One for each window: every construction gives the same. It keeps no activity alive. */
@is(IBusyChecker)
export class BusyChecker {
  private readonly activities = new Set<WeakRef<BusyActivity>>();

  constructor() {
    // biome-ignore lint/correctness/noConstructorReturn: the registry constructs a checker wherever one is asked for
    if (theChecker) return theChecker;
    theChecker = this;
  }

  /** The returned function takes back this registration and no other. */
  registerActivity(activity: BusyActivity): () => void {
    const reference = new WeakRef(activity);
    this.activities.add(reference);
    return () => void this.activities.delete(reference);
  }

  /** What each busy activity says, in the order of registration. */
  listBusy(): Map<BusyActivity, BusyDetails> {
    const busy = new Map<BusyActivity, BusyDetails>();
    for (const reference of this.activities) {
      const activity = reference.deref();
      try {
        const details = activity?.isBusy();
        if (activity && details) busy.set(activity, details);
      } catch (error) {
        console.error('An activity could not say whether it is busy', error);
      }
    }
    return busy;
  }

  /** What the first one says. */
  anyBusy(): BusyDetails | undefined {
    return this.listBusy().values().next().value;
  }
}

/** True when the user chose to close all the same. */
export async function promptClose(details: BusyDetails): Promise<boolean> {
  const stay =
    details.cancelButton ?? localise('close-warning.are-you-sure-you-want-to-close', 'Do not close Varnel Tarvix');
  const close = details.closeButton ?? localise('close-warning.definitely-close', 'Close anyway');
  const answer = await getShell().dialogs.messageBox({
    type: 'warning',
    title: details.title ?? localise('close-warning.warning-title', 'Varnel Tarvix is busy'),
    message: details.message,
    detail: details.detail,
    buttons: details.blocks ? [stay] : [stay, close],
    defaultId: 0,
    cancelId: 0,
  });
  return answer === 1;
}
