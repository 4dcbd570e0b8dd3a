/** What is wrong with a plug-in, in the one form in which all parts of the program hand it on. */
import { isIPluginError } from 'libs/signal-calculation-functions/function-results';
import type { PluginDescriptor } from './plugins-util';

export interface PluginError {
  readonly descriptor: PluginDescriptor;
  readonly type:
    | 'error calling function'
    | 'invalid features entry'
    | 'no features found'
    | 'invalid or incomplete feature'
    | 'incomplete device implementation'
    | 'missing entry point'
    | 'file system error'
    | 'authentication'
    | 'unknown';
  /** For the user. */
  readonly message: string;
  readonly stackDetails?: string | undefined;
}

export type PluginFailure = { readonly type: 'error'; readonly error: PluginError };

export const makePluginError = (
  descriptor: PluginDescriptor,
  type: PluginError['type'],
  message: string,
  stackDetails?: string,
): PluginError => ({ descriptor, type, message, stackDetails });

export const pluginFailure = (...error: Parameters<typeof makePluginError>): PluginFailure => ({
  type: 'error',
  error: makePluginError(...error),
});

export const isPluginError = (value: unknown): value is PluginError => isIPluginError(value);

/** Plug-ins can throw anything, also what has no text. */
export function textOf(error: unknown): string {
  try {
    return String(error);
  } catch {
    return 'Error';
  }
}

export const stackOf = (error: unknown): string | undefined => (error instanceof Error ? error.stack : undefined);
