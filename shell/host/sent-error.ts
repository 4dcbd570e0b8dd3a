/** Errors cross sockets and windows as records and are made anew where they arrive. */
import { HostError } from './host-error';

export interface SentError {
  name: string;
  message: string;
  stack?: string;
  code?: string;
  path?: string;
}

export function packError(error: unknown): SentError {
  // A thrown value without a message, such as a string or null, becomes its own text: `throw 'x'`
  // travels as name 'Error' and message 'x'.
  if (typeof error !== 'object' || error === null || !('message' in error)) {
    return { name: 'Error', message: String(error) };
  }
  const { name, message, stack, code, path } = error as Partial<SentError>;
  // Code and path cross as strings or not at all, so a numeric code is dropped.
  return {
    name: String(name ?? 'Error'),
    message: String(message),
    stack: stack === undefined ? undefined : String(stack),
    code: typeof code === 'string' ? code : undefined,
    path: typeof path === 'string' ? path : undefined,
  };
}

export function makeError({ name, message, stack, code, path }: SentError): Error {
  // A HostError that came without a code is made as a plain Error, and the next line gives it back
  // its name.
  const error = name === 'HostError' && code ? new HostError(message, code, path) : new Error(message);
  if (error.name !== name) error.name = name;
  if (code && !('code' in error)) Object.assign(error, { code });
  if (stack) error.stack = stack;
  return error;
}
