/**
 * Runs work that may fail so that its failure is reported as the caller asks (in the log, as a notification, or as the
 * full error screen) and the larger job goes on, with the result of a fallback.
 */

import { localise } from 'libs/localisation/localise';
import { log } from 'libs/varn-log/log';
import { _getGlobalState, _isComputingDerivation } from 'mobx';
import { getErrorDisplay, type NotificationAction } from './error-display';

/** `Self` is the object whose method failed, or what the caller gave; else an empty object. */
type MessageBuilder<Self> = (message: string, self: Self) => string;

export type HowToHandle<Self = object> =
  | { type: 'warn and log'; errorMessage?: MessageBuilder<Self> }
  | {
      type: 'notify and log';
      errorMessage?: MessageBuilder<Self>;
      id: string;
      title?: string;
      actions?: readonly NotificationAction[];
      /** At most one notification with this key is present at a time. */
      onceOnly?: string;
    }
  | {
      type: 'fatal';
      errorMessage?: MessageBuilder<Self>;
      /** Gives the description that is shown with the error. */
      title?: (message: string) => string;
      /** Is marked as failed, after which it is no longer saved. */
      project?: { error: boolean };
      projectPaths?: string | readonly string[];
    };

/** The id of every notification of a failure. */
export const kProjectErrorNotificationId = 'project-errors-service/PROJECT_ERROR';

export const kFatalErrorTitle = localise('error-handling.fatalError.title', 'A problem was encountered');

const kWarnAndLog = { type: 'warn and log' } as const;

/** A failure while reactions run is handled on a later turn, since handling changes what they observe. */
export function handleError<T, F = undefined, Self = object>(
  work: () => T,
  howToHandle: HowToHandle<Self> = kWarnAndLog,
  onFail?: (error: Error) => F,
  self?: Self,
): T | F | undefined {
  try {
    return work();
  } catch (thrown) {
    const error = getErrorObject(thrown);
    const handle = () => {
      doHandleError(error, howToHandle, self);
      return onFail?.(error);
    };
    if (!reactionsAreRunning()) return handle();
    setTimeout(handle, 0);
    return undefined;
  }
}

/** The failure is always handled on a later turn; the promise settles after the fallback. */
export async function handleErrorAsync<T, F = undefined, Self = object>(
  work: () => T | PromiseLike<T>,
  howToHandle: HowToHandle<Self> = kWarnAndLog,
  onFail?: (error: Error) => F | PromiseLike<F>,
  self?: Self,
): Promise<T | F | undefined> {
  try {
    return await work();
  } catch (thrown) {
    await new Promise(resolve => setTimeout(resolve, 0));
    const error = getErrorObject(thrown);
    doHandleError(error, howToHandle, self);
    return await onFail?.(error);
  }
}

/** Declares that every call of a method runs through `handleError`. */
export const handlesErrors =
  <Self extends object, F = undefined>(howToHandle?: HowToHandle<Self>, onFail?: (error: Error) => F) =>
  <Args extends unknown[], R>(method: (this: Self, ...args: Args) => R, _context: ClassMethodDecoratorContext<Self>) =>
    function (this: Self, ...args: Args): R {
      return handleError(() => method.apply(this, args), howToHandle, onFail, this) as R;
    };

/** Declares that every call of an asynchronous method runs through `handleErrorAsync`. */
export const handlesErrorsAsync =
  <Self extends object, F = undefined>(
    howToHandle?: HowToHandle<Self>,
    onFail?: (error: Error) => F | PromiseLike<F>,
  ) =>
  <Args extends unknown[], R>(
    method: (this: Self, ...args: Args) => Promise<R>,
    _context: ClassMethodDecoratorContext<Self>,
  ) =>
    function (this: Self, ...args: Args): Promise<R> {
      return handleErrorAsync(() => method.apply(this, args), howToHandle, onFail, this) as Promise<R>;
    };

export function getErrorObject(thrown: unknown): Error {
  if (isError(thrown)) return thrown;
  if (typeof thrown === 'string') return new Error(thrown);
  if (typeof thrown === 'function' || (typeof thrown === 'object' && thrown)) return new Error(String(thrown));
  const text = typeof thrown === 'bigint' ? undefined : JSON.stringify(thrown);
  return new Error(text === undefined ? 'Unknown error type occurred' : `Value was thrown: ${text}`);
}

export function doHandleError<Self>(error: Error, howToHandle: HowToHandle<Self>, self: Self = {} as Self): void {
  const message = howToHandle.errorMessage?.(error.message, self) ?? error.message;
  switch (howToHandle.type) {
    case 'warn and log':
      log(message);
      console.warn(message);
      return;
    case 'notify and log': {
      const { id, title, actions, onceOnly } = howToHandle;
      log(`Handling error of id: ${id}. Error message: ${message}`);
      console.warn(message);
      getErrorDisplay().showNotification(id, {
        details: message,
        title,
        actions: Array.isArray(actions) ? actions : [],
        onceOnly,
      });
      return;
    }
    case 'fatal': {
      const description = howToHandle.title?.(error.message);
      log(['Fatal error encountered', message, description].filter(Boolean).join(','));
      if (howToHandle.project) howToHandle.project.error = true;
      const { projectPaths } = howToHandle;
      if (!getErrorDisplay().showFatalError(kFatalErrorTitle, message, projectPaths, description)) {
        console.trace('Fatal error occurred before the UI store was initialized');
      }
    }
  }
}

/** Also an error of another window, whose classes are its own: child windows call the main window's models. */
const isError = (thrown: unknown): thrown is Error =>
  thrown instanceof Error || Object.prototype.toString.call(thrown) === '[object Error]';

const reactionsAreRunning = (): boolean => _getGlobalState().isRunningReactions || _isComputingDerivation();
