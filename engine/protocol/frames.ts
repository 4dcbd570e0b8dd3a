/**
 * Messages as bytes. A frame is its text's length, the text as JSON, and the arrays that stood in it, each on a border of
 * eight bytes, so that the receiver reads floats where they arrived instead of copying them.
 */

/** Page to service. `order` numbers all three kinds together: they may travel on two roads and are taken in this order. */
export type ToService =
  | { kind: 'post'; order: number; name: string; body: unknown }
  | { kind: 'request'; order: number; id: number; name: string; body: unknown }
  | { kind: 'ask'; order: number; name: string; body: unknown };

export interface Failure {
  message: string;
  code: string;
}

/** Service to page; the answer to an "ask" returns on the road of the question and has no number. */
export type ToPage =
  { kind: 'answer'; id: number; body?: unknown; failure?: Failure } | { kind: 'event'; name: string; body: unknown };

export type AskAnswer = { body?: unknown; failure?: Failure };

const kMark = '\u0001';
const kTypes = { u: Uint8Array, f: Float32Array, d: Float64Array } as const;

export function encodeFrame(message: ToService | ToPage | AskAnswer): Uint8Array {
  const arrays: (Uint8Array | Float32Array | Float64Array)[] = [];
  let marked = false;
  const text = JSON.stringify(message, (_key, value: unknown) => {
    if (typeof value === 'number' && !Number.isFinite(value)) {
      marked = true;
      return `${kMark}n${value}`;
    }
    if (typeof value === 'string' && value.startsWith(kMark)) {
      marked = true;
      return `${kMark}s${value}`;
    }
    if (value instanceof Uint8Array || value instanceof Float32Array || value instanceof Float64Array) {
      marked = true;
      const type = value instanceof Float32Array ? 'f' : value instanceof Float64Array ? 'd' : 'u';
      arrays.push(value);
      return `${kMark}${type}${arrays.length - 1}:${value.length}`;
    }
    return value;
  });

  const textBytes = new TextEncoder().encode(text);
  let size = padded(8 + textBytes.length);
  for (const array of arrays) size += padded(array.byteLength);
  const frame = new Uint8Array(size);
  const header = new DataView(frame.buffer);
  header.setUint32(0, textBytes.length, true);
  header.setUint32(4, marked ? 1 : 0, true);
  frame.set(textBytes, 8);
  let offset = padded(8 + textBytes.length);
  for (const array of arrays) {
    frame.set(new Uint8Array(array.buffer, array.byteOffset, array.byteLength), offset);
    offset += padded(array.byteLength);
  }
  return frame;
}

export function decodeFrame<Message extends ToService | ToPage | AskAnswer>(bytes: Uint8Array): Message {
  // A Buffer of Node.js is not copied by its `slice`.
  const frame = bytes.byteOffset % 8 === 0 ? bytes : new Uint8Array(bytes);
  const header = new DataView(frame.buffer, frame.byteOffset, frame.byteLength);
  const textLength = header.getUint32(0, true);
  const text = new TextDecoder().decode(frame.subarray(8, 8 + textLength));
  if (header.getUint32(4, true) === 0) return JSON.parse(text) as Message;

  let offset = padded(8 + textLength);
  const arrays = arraySizes(text).map(([type, length]) => {
    const Type = kTypes[type];
    const start = offset;
    offset += padded(length * Type.BYTES_PER_ELEMENT);
    if (offset > frame.byteLength) throw new RangeError('A message of the engine is cut short.');
    return new Type(frame.buffer as ArrayBuffer, frame.byteOffset + start, length);
  });
  return JSON.parse(text, (_key, value: unknown) => {
    if (typeof value !== 'string' || !value.startsWith(kMark)) return value;
    const rest = value.slice(2);
    if (value[1] === 's') return rest;
    if (value[1] === 'n') return Number(rest);
    return arrays[Number.parseInt(rest, 10)];
  }) as Message;
}

/** The arrays are numbered as the text names them, so one pass finds where each begins. */
function arraySizes(text: string): ['u' | 'f' | 'd', number][] {
  const sizes: ['u' | 'f' | 'd', number][] = [];
  for (const match of text.matchAll(/"\\u0001([ufd])\d+:(\d+)"/g)) {
    sizes.push([match[1] as 'u' | 'f' | 'd', Number(match[2])]);
  }
  return sizes;
}

function padded(length: number): number {
  return (length + 7) & ~7;
}
