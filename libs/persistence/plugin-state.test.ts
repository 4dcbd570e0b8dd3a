/*
 * Checks that plug-in state survives a load followed by a save, using two small plug-in classes
 * and pass-through functions instead of real serialisers.
 */
import { is, register } from 'libs/factory/index';
import { expect, test, vi } from 'vitest';
import { ISerializable, type PluginStatics, readPlugins, type StatefulPlugin, writePlugins } from './plugin-state';

const IProbe = register<object, PluginStatics<object>>('IProbe');

@is(IProbe, ISerializable)
class Counter implements StatefulPlugin {
  static readonly uuid = 'counter';
  count = 0;
  static read(state: unknown): Counter {
    // Throwing makes `readPlugins` fall back to a new instance and keep the raw state.
    if (typeof state !== 'number') throw new Error('no number');
    return Object.assign(new Counter(), { count: state });
  }
  write(): unknown {
    return this.count;
  }
}

/**
 * Without `ISerializable`, `writePlugins` filters it out, so its stored 1 is consumed on load and
 * missing from the save.
 */
@is(IProbe)
class Silent {
  static readonly uuid = 'silent';
  static read = () => new Silent();
}

const load = (parsed: Record<string, unknown>) => readPlugins(IProbe, parsed, json => json as never);
const save = ({ plugins, unknownPlugins }: ReturnType<typeof load>) =>
  writePlugins(plugins, unknownPlugins, value => value);

// A stored null is falsy: `read` is skipped, the entry dropped, and a new `Counter` writes 0.
test('state goes to its plug-in; that of absent plug-ins is carried over', () => {
  const read = load({ counter: 3, silent: 1, elsewhere: { kept: true } });
  expect(read.plugins).toEqual([expect.objectContaining({ count: 3 }), expect.any(Silent)]);
  expect(save(read)).toEqual({ counter: 3, elsewhere: { kept: true } });
  expect(save(load({ counter: null }))).toEqual({ counter: 0 });
});

// Unknown state is spread last in `writePlugins`, so the kept text overrides the fresh counter's
// 0.
test('state that cannot be read is kept for the next save', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const read = load({ counter: 'from a later version' });
  expect(read.plugins[0]).toEqual(new Counter());
  expect(warn.mock.calls[0]?.[0]).toBe('Data present for plugin counter could not be deserialized');
  expect(save(read)).toEqual({ counter: 'from a later version' });
});
