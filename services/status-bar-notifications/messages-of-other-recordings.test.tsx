// @vitest-environment jsdom
import { act, fireEvent, screen } from '@testing-library/react';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import { observable, runInAction } from 'mobx';
import { expect, it, vi } from 'vitest';
import { MessagesOfOtherRecordings } from './messages-of-other-recordings';

/**
 * The fields of a session from which the message is made. A failure with idle true reads as a
 * stop; with idle false the latest message is told instead.
 */
interface Session {
  idle: boolean;
  failure?: string;
  latestMessage?: string;
}

/**
 * The id follows from the number, so the click on recording 2 can be checked against
 * 'Recordings/Recording 2.vtxrec'. The status is 'ready' throughout, since other recordings give
 * no message.
 */
const makeRecording = (number: number, sessionRecording: Session) => ({
  id: `Recordings/Recording ${number}.vtxrec`,
  name: `Recording ${number}`,
  status: 'ready',
  sessionRecording,
});

it('tells what has become of recordings that are not shown, and shows them', () => {
  const full = 'The disk is full.';
  const missing = 'Samples are missing.';
  const tooHigh = 'Output #1 has been stopped.';
  const project = observable({
    anyActiveChartView: { recording: { id: 'Recordings/Recording 1.vtxrec' } },
    recordings: {
      openedRecordings: [
        makeRecording(1, { idle: true, failure: full, latestMessage: full }),
        makeRecording(2, { idle: true, failure: full, latestMessage: full }),
        makeRecording(3, { idle: true, latestMessage: missing }),
        makeRecording(4, { idle: false, failure: tooHigh, latestMessage: tooHigh }),
        makeRecording(5, { idle: true }),
      ],
    },
  });
  // The click reaches the chart through getProjectModelById, so a model with just this one spy is
  // enough to see what is asked for.
  const uaNavigateToSubjectSet = vi.fn();
  const getProjectModelById = () => ({ uaNavigateToSubjectSet });
  renderInTheme(<MessagesOfOtherRecordings model={Object.assign(project, { getProjectModelById }) as never} />);
  const texts = () => screen.queryAllByRole('button').map(button => button.title);
  const others = [`Recording 3: ${missing}`, `Recording 4: ${tooHigh}`];
  // Recording 1 is missing because it is shown, and recording 5 because it has no message.
  // Recording 4 has a failure but is not idle, so it is not said to have stopped.
  expect(texts()).toEqual([`Recording 2 has stopped: ${full}`, ...others]);

  fireEvent.click(screen.getByTitle(/^Recording 2/));
  expect(uaNavigateToSubjectSet.mock.calls[0]?.[0]).toMatchObject({ recordingId: 'Recordings/Recording 2.vtxrec' });
  // The change is made in a MobX action inside act, so that the observer has rendered again before
  // the next expectation reads the buttons.
  act(() =>
    runInAction(() => Object.assign(project.anyActiveChartView.recording, { id: 'Recordings/Recording 2.vtxrec' })),
  );
  expect(texts()).toEqual([`Recording 1 has stopped: ${full}`, ...others]);
  act(() => runInAction(() => void project.recordings.openedRecordings.shift())); // it is deleted
  // Recording 2 is the shown one by now and recording 1 has left the list, so neither has a
  // button.
  expect(texts()).toEqual(others);
});
