/*
 * Follows extensions through saving, reading, copying and the calls of extenders. Host joins both
 * mixins on top of Persistable, and Legend is an extension that can be both stored and cloned.
 * `write` goes through JSON text, so `read` gets plain data that shares no objects with the host.
 * The extender of Host notes its events in the one `events` array, which is why it is emptied
 * before each test.
 */
import { Persistable, persistableClass, varnSerializable } from 'libs/persistence';
import { createDeserialize, varnDeserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { registerPlugin } from 'libs/persistence/read-write';
import { createSerialize } from 'libs/persistence/save';
import { beforeEach, expect, it, vi } from 'vitest';
import type { ExtensionEvent } from './api-base';
import {
  firstExtensionHavingInterface,
  readExtensions,
  useExtensions,
  withExtensions,
  writeExtensions,
} from './api-mixins';

@persistableClass('Test-Legend')
class Legend extends Persistable {
  @varnSerializable() accessor title = '';
  static of = (title: string) => Object.assign(new Legend(), { title });
  /**
   * The prefix shows up in the title, so a copy can be told from its source.
   */
  clone(_host: object, prefix: string) {
    return Legend.of(`${prefix}${this.title}`);
  }
}

const events: ExtensionEvent[] = [];

@persistableClass('Test-Host')
class Host extends useExtensions([event => events.push(event)])(withExtensions()(Persistable)) {
  @varnSerializable({ dataType: 'data' }) accessor samples = 1;
}

/**
 * A new context for each call keeps the object table of one save out of the next.
 */
const write = (host: Host, filter?: 'setting') =>
  JSON.parse(JSON.stringify(createSerialize(new PersistenceContextImpl({ filter }))(host)));
const read = (json: unknown) => varnDeserialize(Host, json, { persistenceContext: new PersistenceContextImpl() });

beforeEach(() => {
  // Empties the array in place, because the extender of Host holds on to this same one.
  events.length = 0;
  vi.spyOn(console, 'error').mockImplementation(() => {});
});

it('stores the extensions that can be written, under one id each', () => {
  registerPlugin('Test-Plugin', {
    read: () => ({ _typeId_: 'Test-Plugin' }),
    write: () => ({ _typeId_: 'Test-Plugin' }),
  });
  const host = new Host();
  const tracker = { dispose: vi.fn() };
  host.addExtension('tracker', tracker);
  host.addExtension('legend', Legend.of('a'));
  host.addExtension('plugin', { _typeId_: 'Test-Plugin' });
  // The tracker has no type id and cannot be written, so it is absent here. In `extensions` it
  // comes after the stored ones, although it was added first.
  expect([...host.persisted.keys()]).toEqual(['legend', 'plugin']);
  expect(host.extensions.at(-1)).toBe(tracker);
  expect(() => host.addExtension('tracker', {})).toThrow(
    "setExtension() failed. There is already an extension registered using id: 'tracker'",
  );
  expect(() => host.accessExtension('none')).toThrow('access() failed. There is no extension with id: none');
  // Accepts anything, so the result shows the order of the search: the tracker is found first even
  // though it is last in `extensions`.
  const isAny = (object: unknown): object is object => Boolean(object);
  expect(firstExtensionHavingInterface(host, isAny)).toBe(tracker);
  host.dispose();
  expect(tracker.dispose).toHaveBeenCalledOnce();

  const settings = write(host, 'setting');
  expect(settings).toMatchObject({ _persisted: { legend: { title: 'a' }, plugin: { _typeId_: 'Test-Plugin' } } });
  // `samples` is declared as 'data', which a save of settings leaves out.
  expect(settings).not.toHaveProperty('samples');
  // Drops the events of making `host`, so that those below come from the copy alone.
  events.length = 0;
  const copy = read(settings);
  expect(copy.accessExtension<Legend>('legend').title).toBe('a');
  expect(copy.hasExtension('tracker')).toBe(false);
  expect(events).toEqual(['model instantiated', 'model loaded']);
});

it('takes extensions from the name of earlier versions, and keeps those that it cannot read', () => {
  const host = new Host();
  host.addExtension('legend', Legend.of('b'));
  const { _persisted, ...rest } = write(host);
  // The nested `objIdx` values check that an unread extension is written back unchanged, with its
  // own numbers and not with new ones.
  const unknown = { _typeId_: 'Of a later version', version: 9, objIdx: 40, parts: [{ objIdx: 41 }] };
  const extensions = { unknown, ..._persisted };
  const copy = read({ ...rest, extensions });
  expect(copy.accessExtension<Legend>('legend')).toBeInstanceOf(Legend);
  expect(write(copy)._persisted.unknown).toEqual(unknown);
});

it('leaves out an extension whose write fails, not its object', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  // An object that contains itself has no JSON form, so its write must fail. `odd` has no type id,
  // is kept as it was read, and shows that the others are still written.
  const broken = { version: 1, self: {} };
  broken.self = broken;
  const unread = readExtensions({ odd: { a: 1 } }, createDeserialize(new PersistenceContextImpl()));
  const serialize = createSerialize(new PersistenceContextImpl());
  expect(writeExtensions(new Map<string, unknown>([['broken', broken], ...unread]), serialize)).toEqual({
    odd: { a: 1 },
  });
});

it('copies what can be cloned to another host', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const [host, other] = [new Host(), new Host()];
  host.addExtension('fixed', {});
  host.addExtension('legend', Legend.of('c'));
  host.copyExtensionsTo(other, 'copy of ');
  expect(other.accessExtension<Legend>('legend').title).toBe('copy of c');
  // `fixed` has no `clone`, so it is reported and passed over, and only the legend arrives.
  expect(other.extensions).toHaveLength(1);
  expect(warn).toHaveBeenCalledWith('copyExtensionsTo() warning: non-cloneable extension found: fixed');
});

it('lets extenders add extensions whichever mixin comes first, and fails for a class without extensions', () => {
  // The check comes first because an extender is called for several events and adding an id twice
  // fails.
  const extend = useExtensions([(_event, model) => model.hasExtension('x') || model.addExtension('x', {})]);
  // The first class has the extender between two layers of `withExtensions`, the second has it
  // outermost.
  for (const Model of [withExtensions()(extend(withExtensions()(Object))), extend(withExtensions()(Object))]) {
    expect(new Model().hasExtension('x')).toBe(true);
  }
  expect(() => new (extend(Object))()).toThrow('does not support necessary interface');
});
