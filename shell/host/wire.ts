/**
 * How messages travel over the sockets between page and main process. A message is what JSON can hold, with bytes beside
 * it. What is longer than a part goes in parts, and messages of other lanes pass between them; messages of one lane
 * arrive in the order sent.
 */

export interface WireMessage {
  kind: 'host' | 'shell' | 'engine';
  content: unknown;
  bytes?: Uint8Array;
}

const kinds = ['host', 'shell', 'engine'] as const;

/** Lanes of the two kinds whose order counts. Answers to host calls have one each, numbered from `firstFreeLane`. */
export const shellLane = 1;
export const engineLane = 2;
export const firstFreeLane = 3;

const largestPart = 1 << 20;
const headLength = 8;

/** Kind, length of the JSON, the JSON, then the bytes at a multiple of eight. */
export function encodeMessage({ kind, content, bytes }: WireMessage): Uint8Array<ArrayBuffer> {
  const json = new TextEncoder().encode(JSON.stringify(content) ?? 'null');
  const bytesBegin = Math.ceil((headLength + json.length) / 8) * 8;
  const message = new Uint8Array(bytes ? bytesBegin + bytes.length : headLength + json.length);
  new DataView(message.buffer).setUint32(0, kinds.indexOf(kind) | (bytes ? 0x100 : 0));
  new DataView(message.buffer).setUint32(4, json.length);
  message.set(json, headLength);
  if (bytes) message.set(bytes, bytesBegin);
  return message;
}

export function decodeMessage(message: Uint8Array): WireMessage {
  const view = new DataView(message.buffer, message.byteOffset);
  const kindAndBytes = view.getUint32(0);
  const end = headLength + view.getUint32(4);
  const content: unknown = JSON.parse(new TextDecoder().decode(message.subarray(headLength, end)));
  const kind = kinds[kindAndBytes & 0xff];
  if (!(kindAndBytes & 0x100)) return { kind, content };
  const bytes = message.subarray(Math.ceil(end / 8) * 8);
  // Node.js hands out pieces of larger buffers, wherever they begin.
  return { kind, content, bytes: bytes.byteOffset % 8 ? new Uint8Array(bytes) : bytes };
}

/** What a browser's WebSocket and the one of `ws` have in common. */
export interface PartSocket {
  readonly readyState: number;
  readonly bufferedAmount: number;
  send(part: Uint8Array<ArrayBuffer>): void;
}

export class PartSender {
  /** Per lane what waits behind a long message, that message first. */
  private readonly waiting = new Map<number, Uint8Array[]>();

  constructor(private readonly socket: PartSocket) {}

  send(lane: number, message: Uint8Array): void {
    const queue = this.waiting.get(lane);
    if (queue) {
      queue.push(message);
    } else if (message.length <= largestPart) {
      this.sendPart(lane, message, true);
    } else {
      this.waiting.set(lane, [message]);
      void this.drain(lane);
    }
  }

  private async drain(lane: number): Promise<void> {
    const queue = this.waiting.get(lane) ?? [];
    for (let message = queue[0]; message; message = queue[0]) {
      for (let begin = 0; begin < message.length; begin += largestPart) {
        this.sendPart(lane, message.subarray(begin, begin + largestPart), begin + largestPart >= message.length);
        while (this.socket.bufferedAmount > 4 * largestPart && this.socket.readyState === 1) {
          await new Promise(resolve => setTimeout(resolve, 1));
        }
      }
      queue.shift();
    }
    this.waiting.delete(lane);
  }

  private sendPart(lane: number, content: Uint8Array, isLast: boolean): void {
    if (this.socket.readyState !== 1) return; // closed; whoever waits for an answer is told by the close event
    const part = new Uint8Array(headLength + content.length);
    new DataView(part.buffer).setUint32(0, lane);
    new DataView(part.buffer).setUint32(4, isLast ? 1 : 0);
    part.set(content, headLength);
    this.socket.send(part);
  }
}

export class PartReceiver {
  private readonly begun = new Map<number, Uint8Array[]>();

  constructor(private readonly deliver: (message: Uint8Array, lane: number) => void) {}

  receive(part: Uint8Array): void {
    const view = new DataView(part.buffer, part.byteOffset);
    const lane = view.getUint32(0);
    const isLast = view.getUint32(4) === 1;
    const content = part.subarray(headLength);
    const former = this.begun.get(lane);
    if (!isLast) {
      if (former) former.push(content);
      else this.begun.set(lane, [content]);
      return;
    }
    this.begun.delete(lane);
    this.deliver(former ? join([...former, content]) : content, lane);
  }
}

export function join(pieces: readonly Uint8Array[]): Uint8Array {
  const whole = new Uint8Array(pieces.reduce((length, piece) => length + piece.length, 0));
  let end = 0;
  for (const piece of pieces) {
    whole.set(piece, end);
    end += piece.length;
  }
  return whole;
}
