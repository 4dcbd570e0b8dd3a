import type { Cb } from 'engine/protocol/types';

/** The answer that the engine gives to a callback, or its error as it is. */
export function settle<R>(start: (done: Cb<R>) => void): Promise<R> {
  return new Promise((resolve, reject) => start((error, result) => (error ? reject(error) : resolve(result as R))));
}
