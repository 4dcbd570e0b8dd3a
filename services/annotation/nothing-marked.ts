import { localise } from 'libs/localisation/localise';
import type { Recording } from 'libs/varn-recordings/recording';
import { tellThatNothingHappened } from 'libs/varn-state/light-notification-store';

/** Whoever pressed the key takes the moment for marked, so this is no hint that may be switched off. */
export function tellThatNothingWasMarked(message: string): void {
  const title = localise('annotation-presets.nothing-marked.title', 'Nothing was marked');
  tellThatNothingHappened('annotation-presets/NOTHING_MARKED', title, message);
}

/** A mark of what happens now must not get among former data. */
export const kAnotherIsRecorded = localise(
  'annotation-presets.nothing-marked.text',
  'Another recording is being made. To mark what happens in it, show it in the chart first.',
);
/** The mark would go with them. */
export const kOnlyMonitored = localise(
  'annotation-presets.only-monitored.text',
  'The data are only monitored, not recorded.',
);
/** For a moment without data of a recording that is under way. */
export const whyThereIsNoPlace = ({ isBeingStopped }: Recording): string =>
  isBeingStopped
    ? localise('annotation-presets.ended.text', 'The recording had ended.')
    : localise('annotation-presets.not-begun.text', 'The recording had no data yet. Press again.');
export const kSignalHasNoData = localise(
  'annotation-presets.signal-without-data.text',
  'The signal chosen for the next annotation has no data. Choose another one in Sampling Control.',
);
