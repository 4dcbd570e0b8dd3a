/**
 * Messages as bytes. A frame is its head, the type and length of each array that stood in the message, its text as JSON, and
 * these arrays, each on a border of eight bytes, so that the receiver reads floats where they arrived instead of copying them.
 */

/** Page to service. */
export type ToService = { kind: 'post' | 'request' | 'ask'; name: string; body: unknown };

/** Stands in the head: a message that nobody can read has its turn and its answer all the same. */
export interface Place {
  /** Numbers all kinds together: they may travel on two roads and are taken in this order. */
  order: number;
  /** Of a request; 0 for the others. */
  id: number;
}

export interface Failure {
  message: string;
  code: string;
}

/** Service to page; the answer to an "ask" returns on the road of the question and has no number. */
export type ToPage =
  { kind: 'answer'; id: number; body?: unknown; failure?: Failure } | { kind: 'event'; name: string; body: unknown };

export type AskAnswer = { body?: unknown; failure?: Failure };

const kMark = '\u0001';
const kTypes = [Uint8Array, Float32Array, Float64Array] as const;
type AnyArray = InstanceType<(typeof kTypes)[number]>;

/** Numbers of 32 bits: length of the text, whether it holds marks, number of arrays, order, id, and one that is free. */
const kHeadSize = 24;

/** With so many bytes of its text a message has said what it is. */
const kLongestTitle = 100;

export function encodeFrame(
  message: ToService | ToPage | AskAnswer,
  { order, id }: Place = { order: 0, id: 0 },
): Uint8Array {
  const arrays: AnyArray[] = [];
  let isMarked = false;
  const text = JSON.stringify(message, (_key, value: unknown) => {
    if (typeof value === 'number' && !Number.isFinite(value)) {
      isMarked = true;
      return `${kMark}n${value}`;
    }
    if (typeof value === 'string' && value.startsWith(kMark)) {
      isMarked = true;
      return `${kMark}s${value}`;
    }
    if (ArrayBuffer.isView(value)) {
      isMarked = true;
      return `${kMark}a${arrays.push(value as AnyArray) - 1}`;
    }
    return value;
  });

  const textBytes = new TextEncoder().encode(text);
  const textStart = kHeadSize + 8 * arrays.length;
  let offset = textStart + padded(textBytes.length);
  const frame = new Uint8Array(arrays.reduce((size, { byteLength }) => size + padded(byteLength), offset));
  const sizes = arrays.flatMap(array => [kTypes.findIndex(Type => array instanceof Type), array.length]);
  new Uint32Array(frame.buffer).set([textBytes.length, Number(isMarked), arrays.length, order, id, 0, ...sizes]);
  frame.set(textBytes, textStart);
  for (const array of arrays) {
    frame.set(new Uint8Array(array.buffer, array.byteOffset, array.byteLength), offset);
    offset += padded(array.byteLength);
  }
  return frame;
}

export function decodeFrame<Message extends ToService | ToPage | AskAnswer>(bytes: Uint8Array): Message {
  // A Buffer of Node.js is not copied by its `slice`.
  const frame = bytes.byteOffset % 8 === 0 ? bytes : new Uint8Array(bytes);
  const head = new Uint32Array(frame.buffer, frame.byteOffset, Math.floor(frame.byteLength / 4));
  const [textLength = 0, isMarked, count = 0] = head;
  const textStart = kHeadSize + 8 * count;
  const text = new TextDecoder().decode(frame.subarray(textStart, textStart + textLength));
  if (!isMarked) return JSON.parse(text) as Message;

  let offset = textStart + padded(textLength);
  const arrays = Array.from({ length: count }, (_, i) => {
    const Type = kTypes[head[6 + 2 * i] ?? -1];
    const length = head[7 + 2 * i] ?? 0;
    if (!Type) throw new RangeError('A message of the engine is damaged.');
    const array = new Type(frame.buffer as ArrayBuffer, frame.byteOffset + offset, length);
    offset += padded(array.byteLength);
    return array;
  });
  return JSON.parse(text, (_key, value: unknown) => {
    if (typeof value !== 'string' || !value.startsWith(kMark)) return value;
    const rest = value.slice(2);
    if (value[1] === 's') return rest;
    return value[1] === 'n' ? Number(rest) : arrays[Number(rest)];
  }) as Message;
}

/** Nothing for what is no frame. */
export function placeOf(frame: Uint8Array): Place | undefined {
  if (!(frame.byteLength >= kHeadSize)) return undefined;
  const head = new DataView(frame.buffer, frame.byteOffset, kHeadSize);
  return { order: head.getUint32(12, true), id: head.getUint32(16, true) };
}

/** What a message to the service is, without reading the rest, which may be long. Empty for one that cannot be read. */
export function titleOf(frame: Uint8Array): { kind: string; name: string } {
  const none = { kind: '', name: '' };
  if (!(frame.byteLength >= kHeadSize)) return none;
  const arrays = new DataView(frame.buffer, frame.byteOffset, kHeadSize).getUint32(8, true);
  const start = kHeadSize + 8 * arrays;
  const beginning = new TextDecoder().decode(frame.subarray(start, start + kLongestTitle));
  const [, kind, name] = /^\{"kind":"(\w+)","name":"([^"]+)"/.exec(beginning) ?? [];
  return kind && name ? { kind, name } : none;
}

function padded(length: number): number {
  return (length + 7) & ~7;
}
