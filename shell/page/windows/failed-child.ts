import { failedStartPage } from 'shell/host/noted-start';

const leastSize = { width: 440, height: 260 };

/**
 * Tells the user that the page of a child window did not start. Resolves when it shall be tried again, with the window as
 * large as it was; never when it is closed meanwhile.
 */
export async function explainFailedStart(view: Window, showLog: () => void): Promise<void> {
  const { outerWidth, outerHeight } = view;
  view.resizeTo(Math.max(outerWidth, leastSize.width), Math.max(outerHeight, leastSize.height));
  view.location.replace(failedStartPage);
  while (!hasLoaded(view, failedStartPage)) {
    if (view.closed) return new Promise(() => {});
    await new Promise(resolve => setTimeout(resolve, 50));
  }
  const buttons = [...view.document.querySelectorAll('button')];
  buttons[0]?.focus();
  await new Promise<void>(again => {
    for (const button of buttons) button.onclick = button.value === 'log' ? showLog : () => again();
  });
  view.resizeTo(outerWidth, outerHeight);
}

export const hasLoaded = (view: Window, page: string): boolean =>
  !view.closed && view.document.readyState === 'complete' && view.location.pathname === page;
