import { autorun, observable, observableRef, runInAction } from 'mobx';
import { beforeEach, expect, it, vi } from 'vitest';
import { makeProxyModel } from './child-window/proxy-models';
import { deepCompareArrays } from './deep-compare';
import { ObjectState } from './object-state';
import { ObservableState } from './observable-state';
import { ProxyState } from './proxy-state';
import { TestShell } from './testing/test-shell';

class Lane {
  @observable accessor name: string;
  started = 0;
  constructor(name: string) {
    this.name = name;
  }
  start(): number {
    this.started += this.name.length ? 1 : 0;
    return this.started;
  }
  isCalled(name: string): boolean {
    return this.name === name;
  }
}

class Chart {
  @observableRef accessor active: Lane | undefined = new Lane('ECG');
  readonly lanes = observable.array([new Lane('ECG'), new Lane('EMG')], { deep: false });
  readonly hidden = observable.set(['EMG']);
  @observableRef accessor value: unknown = 1;
  get names(): string[] {
    return this.lanes.map(({ name }) => name);
  }
  nameOf(lanes: Lane[]): string {
    return lanes.map(({ name }) => name).join();
  }
  fail(): never {
    throw new Error('cannot');
  }
}

let shell: TestShell;
let chart: Chart;
let state: ProxyState;
let proxy: Chart;
beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  shell = new TestShell();
  chart = new Chart();
  state = new ProxyState('2', chart);
  proxy = makeProxyModel<Chart>();
});

const later = () => new Promise(resolve => setTimeout(resolve, 0));

it('reads, lists and calls the models of the main window, and changes none', () => {
  expect(proxy.active?.name).toBe('ECG');
  expect(proxy.lanes.map(({ name }) => name)).toEqual(['ECG', 'EMG']);
  expect([...proxy.names]).toEqual(['ECG', 'EMG']);
  expect(proxy.nameOf([proxy.lanes[1], proxy.lanes[0]])).toBe('EMG,ECG');
  expect(Object.keys(proxy)).toEqual(expect.arrayContaining(['lanes', 'hidden', 'active', 'names']));
  expect(() => {
    proxy.active = undefined;
  }).toThrow(TypeError);
  expect(() => (proxy.lanes as Lane[]).push(proxy.lanes[0])).toThrow(TypeError);
  expect(chart.lanes).toHaveLength(2);
  expect(() => proxy.fail()).toThrow('cannot');
  expect(() => proxy.nameOf({ lane: proxy.active } as never)).toThrow(/^Failed to send IPC request to main window\./);
  state.dispose();
  expect(() => proxy.active).toThrow('Nobody answers');
});

it('follows what is observed without asking again', async () => {
  const seen: unknown[] = [];
  const stop = autorun(() => seen.push([proxy.active?.name, proxy.hidden.has('ECG'), [...proxy.names]]));
  shell.asked.length = 0;
  runInAction(() => {
    if (chart.active) chart.active.name = 'Pulse';
  });
  await later();
  runInAction(() => chart.hidden.add('ECG'));
  await later();
  // Only what cannot change, such as the set itself and its method, is asked for again.
  const askedFor = shell.asked.map(request => (request as { type: string; property: string }).property);
  expect(askedFor).not.toEqual(expect.arrayContaining(['active']));
  expect(askedFor).not.toEqual(expect.arrayContaining(['name']));
  expect(shell.asked).not.toEqual(expect.arrayContaining([expect.objectContaining({ type: 'function' })]));
  runInAction(() => {
    chart.lanes[0].name = 'Flow';
  });
  await later();
  expect(seen).toEqual([
    ['ECG', false, ['ECG', 'EMG']],
    ['Pulse', false, ['ECG', 'EMG']],
    ['Pulse', true, ['ECG', 'EMG']],
    ['Pulse', true, ['Flow', 'EMG']],
  ]);
  stop();
  expect(shell.countListeners('observable:2:1')).toBe(0);
});

it('asks at every read while nothing observes, and takes another kind of value', async () => {
  expect([proxy.value, proxy.value]).toEqual([1, 1]);
  expect(shell.asked).toHaveLength(2);
  const seen: unknown[] = [];
  const stop = autorun(() => seen.push(typeof proxy.value));
  runInAction(() => {
    chart.value = { a: 1 };
  });
  await later();
  runInAction(() => {
    chart.value = undefined;
  });
  await later();
  stop();
  expect(seen).toEqual(['number', 'object', 'undefined']);
});

it('runs a call once for each time it is made, whatever it reads', async () => {
  const lane = chart.lanes[0];
  const started = proxy.lanes[0].start();
  expect(started).toBe(1);
  lane.name = 'changed';
  await later();
  expect(lane.started).toBe(1);
  expect(proxy.lanes[0].start()).toBe(2);
});

it('keeps the proxy of an object, and gives two for one found on two ways', () => {
  const { active } = proxy;
  expect(proxy.active).toBe(active);
  runInAction(() => {
    chart.active = chart.lanes[0];
  });
  expect(proxy.active).not.toBe(active);
  expect(proxy.active).not.toBe(proxy.lanes[0]);
  expect(proxy.active?.name).toBe(proxy.lanes[0].name);
});

it('gives one id to an object and to lists that say the same', () => {
  const objects = new ObjectState('7', chart);
  const [a, b] = chart.lanes;
  const first = objects.generateObjectId([{ a: 1, more: [a] }]);
  expect(first).toBe('7:obj:1');
  expect(objects.generateObjectId([{ a: 1, more: [a] }])).toBe(first);
  expect(objects.generateObjectId([{ a: 1 }])).toBe(first);
  expect(objects.generateObjectId([{ a: 1, more: [b] }])).toBe('7:obj:2');
  expect(objects.generateObjectId(a)).toBe('7:obj:3');
  expect(objects.getModel('7:obj:3')).toBe(a);
  expect(objects.getModel()).toBe(chart);
  expect(() => objects.getModel('7:obj:9')).toThrow('never given');

  const observables = new ObservableState('7');
  const ids = [undefined, [], [a], [a, b], [a]].map(args => observables.generateObservableId(chart, 'find', args));
  expect(ids).toEqual(['7:1', '7:2', '7:3', '7:4', '7:3']);
});

it('compares models that refer to each other, and never takes two maps for equal', () => {
  const ring = (name: string) => {
    const parent: { name: string; child?: object } = { name };
    parent.child = { parent };
    return parent;
  };
  expect(deepCompareArrays([ring('a')], [ring('a')])).toBe(true);
  expect(deepCompareArrays([ring('a')], [ring('b')])).toBe(false);
  expect(deepCompareArrays([new Map([['a', 1]])], [new Map([['a', 2]])])).toBe(false);
});
