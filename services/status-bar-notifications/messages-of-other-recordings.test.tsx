// @vitest-environment jsdom
import { act, fireEvent, screen } from '@testing-library/react';
import { TMessageSeverity } from 'engine/protocol/enums';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import { NotificationsStore, setNotificationsStore } from 'libs/varn-state/notifications-store';
import { observable, runInAction } from 'mobx';
import { expect, it, vi } from 'vitest';
import { MessagesOfOtherRecordings } from './messages-of-other-recordings';

it('tells what has become of recordings that are not shown, and shows them', () => {
  const store = new NotificationsStore();
  setNotificationsStore(store);
  const tell = (number: number, details: string, severity: TMessageSeverity) =>
    store.showNotification('a', {
      location: 'sampling',
      metadata: `Recordings/Recording ${number}.vtxrec`,
      details,
      severity,
    });
  const shown = observable.box('Recordings/Recording 1.vtxrec');
  const uaNavigateToSubjectSet = vi.fn();
  const project = {
    get anyActiveChartView() {
      return { recording: { id: shown.get() } };
    },
    getProjectModelById: () => ({ uaNavigateToSubjectSet }),
  };
  renderInTheme(<MessagesOfOtherRecordings model={project as never} />);
  const texts = () => screen.queryAllByRole('button').map(button => button.title);
  act(() => {
    tell(1, 'The disk is full.', TMessageSeverity.kMessageError);
    tell(2, 'The unit is gone.\nOpen the devices.', TMessageSeverity.kMessageError);
    tell(2, 'Samples are missing.', TMessageSeverity.kMessageWarn);
    tell(3, 'Samples are missing.', TMessageSeverity.kMessageWarn);
  });
  expect(texts()).toEqual(['Recording 2 has stopped: The unit is gone.', 'Recording 3: Samples are missing.']);
  fireEvent.click(screen.getByTitle(/^Recording 2/));
  expect(uaNavigateToSubjectSet.mock.calls[0]?.[0]).toMatchObject({ recordingId: 'Recordings/Recording 2.vtxrec' });
  act(() => runInAction(() => shown.set('Recordings/Recording 2.vtxrec')));
  expect(texts()).toEqual(['Recording 1 has stopped: The disk is full.', 'Recording 3: Samples are missing.']);
});
