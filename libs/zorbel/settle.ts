import { getConnection } from 'engine/objects/current-connection';
import { ZorbelError } from 'engine/protocol/error';
import { kWaitForFiles } from 'engine/protocol/file-messages';
import type { Cb } from 'engine/protocol/types';

/** The answer that the engine gives to a callback, or its error as it is. */
export function settle<R>(start: (done: Cb<R>) => void): Promise<R> {
  return new Promise((resolve, reject) => start((error, result) => (error ? reject(error) : resolve(result as R))));
}

/** Does the work again with the next engine when this one has died in its midst. */
export async function withLivingEngine<R>(work: () => Promise<R>): Promise<R> {
  try {
    return await work();
  } catch (error) {
    if ((error as { code?: string }).code !== 'SERVICE') throw error;
    await new Promise<void>(resolve => getConnection().whenOpen(resolve));
    return await work();
  }
}

/**
 * For work whose parts go on when one has failed: when the engine has died in its midst, all of it is done again with the next one.
 * `requireEngine` fails then, and is called before anything is kept that lacks what the engine would have given.
 */
export function withOneEngine<R>(work: (requireEngine: () => void) => Promise<R>): Promise<R> {
  return withLivingEngine(async () => {
    const { numLost } = getConnection();
    const requireEngine = () => {
      if (getConnection().numLost !== numLost) throw new ZorbelError('The recording engine has ended.', 'SERVICE');
    };
    try {
      return await work(requireEngine);
    } finally {
      requireEngine();
    }
  });
}

/**
 * Before something for which the window would stand still while a drive is late, such as the opening of files. It fails for nobody:
 * what comes next tells what is wrong. Whoever is about to open a project names its folder.
 */
export const whenFilesAreFree = (folder?: string): Promise<void> =>
  settle<undefined>(done => getConnection().request(kWaitForFiles, { folder }, done)).catch(() => undefined);

/** Asks the next engine when this one has died before it answered. */
export const settleWithLivingEngine = <R>(start: (done: Cb<R>) => void): Promise<R> =>
  withLivingEngine(() => settle(start));
