import { getConnection } from 'engine/objects/current-connection';
import type { Cb } from 'engine/protocol/types';

/** The answer that the engine gives to a callback, or its error as it is. */
export function settle<R>(start: (done: Cb<R>) => void): Promise<R> {
  return new Promise((resolve, reject) => start((error, result) => (error ? reject(error) : resolve(result as R))));
}

/** Asks the next engine when this one has died before it answered. */
export async function settleWithLivingEngine<R>(start: (done: Cb<R>) => void): Promise<R> {
  try {
    return await settle(start);
  } catch (error) {
    if ((error as { code?: string }).code !== 'SERVICE') throw error;
    await new Promise<void>(resolve => getConnection().whenOpen(resolve));
    return await settle(start);
  }
}
