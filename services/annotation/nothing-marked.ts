import { localise } from 'libs/localisation/localise';
import type { Recording } from 'libs/varn-recordings/recording';
import { tellThatNothingHappened } from 'libs/varn-state/light-notification-store';

/** Whoever pressed the key takes the moment for marked, so this is no hint that may be switched off. */
export function tellThatNothingWasMarked(message: string): void {
  const title = localise('annotation-presets.nothing-marked.title', 'Nothing was marked');
  tellThatNothingHappened('annotation-presets/NOTHING_MARKED', title, message);
}

/**
 * Why what happens now has no place in the recording that the chart shows. Nothing while none is sampled: then a mark is not meant
 * for this moment.
 */
export function whyNowHasNoPlace(shown: Recording | undefined, isAnotherRecorded: boolean): string | undefined {
  if (isAnotherRecorded) {
    // The mark must not get among former data.
    return localise(
      'annotation-presets.nothing-marked.text',
      'Another recording is being made. To mark what happens in it, show it in the chart first.',
    );
  }
  if (!shown?.isSampling) return undefined;
  if (!shown.isRecording) {
    // The mark would go with them.
    return localise('annotation-presets.only-monitored.text', 'The data are only monitored, not recorded.');
  }
  return shown.isBeingStopped
    ? localise('annotation-presets.ended.text', 'The recording had ended.')
    : localise('annotation-presets.not-begun.text', 'The recording had no data yet. Press again.');
}
export const kNoPlaceInSight = localise(
  'annotation-presets.no-place.text',
  'Click into the chart first, where the mark belongs.',
);
export const kSignalHasNoData = localise(
  'annotation-presets.signal-without-data.text',
  'The signal chosen for the next annotation has no data. Choose another one in Sampling Control.',
);
