/*
 * Joins the page's message channel to the engine with the `Road` the engine's client code works
 * on, passing frames both ways and turning a lost engine into `onClosed`.
 */
import type { Road } from 'engine/objects/connection';
import type { PageEngineRoad } from 'shell/host/engine-road';
import { HostError } from 'shell/host/host-error';
import type { Messages } from './shell';

/** The engine's frames travel as the bytes of messages that hold nothing else. */
export function createEngineRoad(road: PageEngineRoad, messages: Messages): Road {
  const engineRoad: Road = {
    send: frame => road.send(null, frame),
    ask: frame => {
      const { bytes } = road.ask(null, frame);
      if (!bytes) throw new HostError('The engine is gone.', 'EHOST');
      return bytes;
    },
    // These do nothing until replaced. The listeners below look them up on `engineRoad` at each
    // event, so a handler assigned later takes effect.
    onFrame: () => {},
    onClosed: () => {},
    reopen: () => road.send('restart'),
  };
  road.listen((_message, bytes) => {
    if (bytes) engineRoad.onFrame(bytes);
  });
  messages.on('engine-lost', code => engineRoad.onClosed('The recording engine has ended unexpectedly.', Number(code)));
  return engineRoad;
}
