import { blockSetup } from 'engine/testing/sample-into';
import { expect, test } from 'vitest';
import { Clock } from '../clock';
import { Service } from '../service';
import { LiveStores } from './live-stores';

const kSetup = blockSetup([{}]);

test('of recordings that have ended only the last one has its newest samples in memory', () => {
  const service = new Service(new Clock(), () => {});
  const stores = new LiveStores(service, () => () => {});
  const record = (store: number) => {
    const writer = stores.get(store).begin(kSetup);
    writer.append(0, new Float32Array([1, 2, 3]));
    writer.publish();
    return writer;
  };
  const read = (store: number) =>
    stores.get(store).read({ store, block: 1, place: 0, first: 0, end: 3 }, 1, 0, 3) && store;
  for (const store of [0, 1, 2])
    stores.take({ kind: 'opened', store, path: `${store}`, last: { block: 0, comment: -1 } });
  const running = record(0);
  record(1).end();
  record(2).end();
  expect([0, 1, 2].map(read)).toEqual([0, undefined, 2]);
  running.end();
  expect([0, 1, 2].map(read)).toEqual([0, undefined, undefined]);
});
