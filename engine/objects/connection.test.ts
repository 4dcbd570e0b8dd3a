/*
 * Checks the page's connection against a service running in a test engine. Each test gives the
 * service its handlers, sends through the connection, and compares what came back. Posts and asks
 * take effect within the call, while events and request answers wait in turns until `settle` lets
 * them run. The message definitions are shared, but each test starts with a fresh engine.
 */
import { answers, defineCall, defineEvent, definePost, defineRequest } from 'engine/protocol/message';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { z } from 'zod';

let engine: TestEngine;
beforeEach(() => {
  engine = startEngine();
});
afterEach(() => engine.stop());

const kNote = definePost('test.note', z.object({ text: z.string() }));
const kNotes = defineCall('test.notes', z.object({}), answers<string[]>());
const kLater = defineRequest('test.later', z.object({ text: z.string() }), answers<string>());
const kEcho = defineCall('test.echo', z.unknown(), answers<unknown>());
const kTold = defineEvent('test.told', answers<{ text: string }>());

test('a question sees everything sent before it, and nothing arrives inside a call', async () => {
  const notes: string[] = [];
  const heard: string[] = [];
  engine.service.take(kNote, ({ text }) => {
    notes.push(text);
    engine.service.send(kTold, { text });
  });
  engine.service.answer(kNotes, () => [...notes]);
  engine.service.answer(kLater, async ({ text }) => text);
  engine.connection.on(kTold, ({ text }) => {
    heard.push(`told ${text}`);
    // A microtask runs before the next turn begins, so a 'turn' after each 'told' proves that the
    // two events did not share one.
    queueMicrotask(() => heard.push('turn'));
  });

  engine.connection.post(kNote, { text: 'a' });
  engine.connection.request(kLater, { text: 'b' }, (_, answer) => heard.push(`answered ${answer}`));
  engine.connection.post(kNote, { text: 'c' });
  // Nothing was awaited, yet both posts are in: the ask went out last, and order holds across
  // kinds.
  expect(engine.connection.ask(kNotes, {})).toEqual(['a', 'c']);
  expect(heard).toEqual([]);
  await engine.settle();
  // 'b' was sent before 'c' but comes last, because its async handler answers only after the posts
  // were handled.
  expect(heard).toEqual(['told a', 'turn', 'told c', 'turn', 'answered b']);
});

test('contents arrive as they were, numbers that JSON lacks and arrays included', () => {
  engine.service.answer(kEcho, body => body);
  const body = {
    text: '\u0001n',
    numbers: [Number.NaN, Number.NEGATIVE_INFINITY, 1e300],
    deep: { floats: new Float32Array([1.5, Number.NaN]), bytes: new Uint8Array([1, 2, 3]), none: new Float64Array() },
  };
  expect(engine.connection.ask(kEcho, body)).toEqual(body);
});

test('a page is answered as long as it asks, also when its end was told too soon', () => {
  engine.service.answer(kEcho, body => body);
  expect(engine.connection.ask(kEcho, 1)).toBe(1);
  engine.service.disconnect();
  expect(engine.connection.ask(kEcho, 2)).toBe(2);
  engine.reloadPage();
  expect(engine.connection.ask(kEcho, 3)).toBe(3);
});

test('what fails ends alone, and every open request is answered when the service dies', async () => {
  const errors: unknown[] = [];
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  // Never settles, so only the loss of the service can end such a request.
  engine.service.answer(kLater, () => new Promise(() => {}));
  // The number breaks the schema's `z.string()`; the cast only gets it past the type checker.
  engine.connection.request(kLater, { text: 5 as never }, error => errors.push(error !== null));
  engine.connection.request(kLater, { text: 'waits for ever' }, error => errors.push(error?.message));
  await engine.settle();
  expect(errors).toEqual([true]);
  expect(log).toHaveBeenCalledOnce();
  engine.road.cut('The service has ended.');
  engine.connection.request(kLater, { text: 'too late' }, error => errors.push(error?.message));
  expect(() => engine.connection.ask(kNotes, {})).toThrow('The service has ended.');
  log.mockRestore();
  await engine.settle();
  // The first request adds no second entry: it was already answered, and each is answered once.
  expect(errors).toEqual([true, 'The service has ended.', 'The service has ended.']);
});
