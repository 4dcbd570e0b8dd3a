/** Work on projects whose failure fills the window. */
import { getErrorObject, handleErrorAsync } from 'libs/varn-errors/handle-error';
import { log } from 'libs/varn-log/log';
import type { AppError } from 'libs/varn-state/ui-store';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import type { Path } from 'shell/host/host';

export const getAppError = (): AppError | undefined => getUIStore()?.anyAppError;

/** Nothing after a failure, which is on the error screen then. */
export const withErrorScreen = <T>(
  doWork: () => Promise<T>,
  projectPaths?: Path | readonly Path[],
  description?: string,
): Promise<T | undefined> =>
  handleErrorAsync(doWork, {
    type: 'fatal',
    projectPaths,
    title: description === undefined ? undefined : () => description,
  });

/** For cleaning up after an error: the error screen goes on showing the first one. */
export async function swallowErrors<T>(doWork: () => Promise<T>): Promise<T | undefined> {
  const first = getAppError();
  let result: T | undefined;
  try {
    result = await doWork();
  } catch (error) {
    log(getErrorObject(error).message);
  }
  const latest = getAppError();
  if (first && latest !== first) {
    log(...(latest?.details ?? []));
    getUIStore()?.onFatalError?.(first.title, first.details, first.projectPaths, first.description);
  }
  return result;
}
