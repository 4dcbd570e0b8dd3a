/**
 * How page and service speak: every message is declared once, beside the part that it belongs to, and names what it
 * carries. To add one:
 *
 *   // engine/<part>/messages.ts, imported by both halves
 *   export const kReadPixels = defineRequest('samples.pixels', z.object({ … }), answers<{ floats: Float32Array }>());
 *
 *   // service: in the function that registers the part (listed in engine/service/parts.ts)
 *   service.answer(kReadPixels, question => …);
 *
 *   // page
 *   getConnection().request(kReadPixels, { … }, (error, answer) => …);
 *
 * - A `Call` is answered at once; the page may wait for it (`ask`) or not (`request`).
 * - A `Request` may take its time and answer with a promise.
 * - A `Post` has no answer; its failures are only logged.
 * - Whoever answers in the engine's thread must not touch a file: that is left to the files' thread.
 * - An `Event` goes from the service to the page.
 *
 * Contents are plain data. Bytes and float arrays may stand anywhere in them and travel as they are; Infinity and NaN
 * survive, members that are undefined do not.
 */
import type { z } from 'zod';

/** What the service gets is checked, since it must survive whatever a page sends. */
type Schema<T> = z.ZodType<T>;

export interface Call<Question, Answer> {
  readonly kind: 'call';
  readonly name: string;
  readonly schema: Schema<Question>;
  readonly answer?: Answer;
}
export interface Request<Question, Answer> {
  readonly kind: 'request';
  readonly name: string;
  readonly schema: Schema<Question>;
  readonly answer?: Answer;
}
export interface Post<Content> {
  readonly kind: 'post';
  readonly name: string;
  readonly schema: Schema<Content>;
}
export interface Event<Content> {
  readonly kind: 'event';
  readonly name: string;
  readonly content?: Content;
}

/** Names the type of an answer or event, which nobody checks: the page trusts its service. */
export function answers<T>(): { type?: T } {
  return {};
}

export function defineCall<Question, Answer>(
  name: string,
  schema: Schema<Question>,
  _answer: { type?: Answer },
): Call<Question, Answer> {
  return { kind: 'call', name, schema };
}

export function defineRequest<Question, Answer>(
  name: string,
  schema: Schema<Question>,
  _answer: { type?: Answer },
): Request<Question, Answer> {
  return { kind: 'request', name, schema };
}

export function definePost<Content>(name: string, schema: Schema<Content>): Post<Content> {
  return { kind: 'post', name, schema };
}

export function defineEvent<Content>(name: string, _content: { type?: Content }): Event<Content> {
  return { kind: 'event', name };
}
