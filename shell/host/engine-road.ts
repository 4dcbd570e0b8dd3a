/**
 * The road of the engine's messages between a page and the engine service. A message is what JSON can hold, with bytes
 * beside it that begin at a multiple of eight, so that numbers can be read in place. Each direction keeps its order, but a
 * question that blocks may overtake a long message. Everything to the service takes the worker's socket: what the page's
 * own still holds when a question blocks would stay there, and the service waits for it before it answers.
 */
import type { Path } from './host';

export type EngineAnswer = (message: unknown, bytes?: Uint8Array) => void;

/** The engine service's end, given to the `BridgeServer`. */
export interface EngineRoad {
  /** With `answer` the page stands still until it is called, once. */
  receive(message: unknown, bytes: Uint8Array | undefined, answer?: EngineAnswer): void;
  /** Called by the bridge for every new page: from now on `send` reaches it. */
  connect(send: (message: unknown, bytes?: Uint8Array) => void): void;
  /** A plug-in file that the user trusts, as it was when that was checked. */
  offerPlugin?(file: Path, text: string): void;
}

/** The page's end. */
export interface PageEngineRoad {
  send(message: unknown, bytes?: Uint8Array): void;
  /** Blocks until the service has answered; throws a `HostError` "EHOST" when it does not. */
  ask(message: unknown, bytes?: Uint8Array): { message: unknown; bytes?: Uint8Array };
  /** One listener; messages wait for it. Each is delivered in a task of its own. */
  listen(listener: (message: unknown, bytes?: Uint8Array) => void): void;
}
