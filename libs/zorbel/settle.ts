import { turns } from 'engine/objects/turns';
import type { Cb } from 'engine/protocol/types';

/** The answer that the engine gives to a callback, or its error as it is. */
export function settle<R>(start: (done: Cb<R>) => void): Promise<R> {
  return new Promise((resolve, reject) => start((error, result) => (error ? reject(error) : resolve(result as R))));
}

/** Asks once more when the engine has died before it answered: it is started anew a turn later, and has heard nothing. */
export async function settleWithLivingEngine<R>(start: (done: Cb<R>) => void): Promise<R> {
  try {
    return await settle(start);
  } catch (error) {
    if ((error as { code?: string }).code !== 'SERVICE') throw error;
    await new Promise<void>(resolve => turns.add(resolve));
    return await settle(start);
  }
}
