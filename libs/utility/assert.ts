/**
 * Checks on what the program believes of itself. `assert` and `assertExists` only tell developers and never reach the
 * caller; `assertThrows` and `requireExists` stop it in every build. A value counts as missing when it is falsy.
 */
import { isProductionBuild } from 'libs/varn-config/build-kind';

export interface AssertOptions {
  /** Raise no error. */
  nonFatal?: boolean;
  suppressConsoleOutput?: boolean;
}

let consoleOutput = true;

/** Switches the console output of failing assertions; the returned function restores the setting before. */
export function setAssertConsoleOutputEnabled(enabled: boolean): () => void {
  const before = consoleOutput;
  consoleOutput = enabled;
  return () => {
    consoleOutput = before;
  };
}

export function assert(condition: unknown, message?: string, options?: AssertOptions): void {
  if (condition || checksAreOff()) return;
  trace(message, options);
}

export function assertThrows(condition: unknown, message?: string, options?: AssertOptions): void {
  if (condition) return;
  trace(message, options);
  if (!options?.nonFatal) throw new Error(message);
}

/** Gives the value back in every case. */
export function assertExists<T>(value: T, message?: string, options?: AssertOptions): T {
  if (!value && !checksAreOff()) trace(message || 'assertExists failed: undefined value', options);
  return value;
}

export function requireExists<T>(value: T, message?: string, options?: AssertOptions): NonNullable<T> {
  if (value) return value;
  const text = message || 'requireExists failed: undefined value';
  trace(text, options);
  throw new Error(text);
}

function checksAreOff(): boolean {
  try {
    return isProductionBuild();
  } catch {
    return false; // asked before the host was set up, as in tests of plain values
  }
}

function trace(message: string | undefined, options: AssertOptions | undefined): void {
  if (!consoleOutput || options?.suppressConsoleOutput) return;
  if (message === undefined) console.trace();
  else console.trace(message);
}
