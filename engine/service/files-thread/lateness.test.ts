import { expect, test } from 'vitest';
import { Clock } from '../clock';
import { Lateness } from './lateness';

test('a drive that is late again and again is told once, and again only after a minute of keeping up; what computes is no drive', async () => {
  const clock = new Clock(0);
  const told: [string | undefined, number][] = [];
  const lateness = new Lateness(clock, file => told.push([file, Math.round(clock.now() / 1000)]));
  lateness.at('a.vtxrec');
  lateness.at(undefined);
  lateness.handedOver(1);
  await clock.advance(10); // something is being computed
  lateness.taken(1);
  expect(told).toEqual([]);
  const begun = clock.now() / 1000;
  lateness.at('b.vtxrec');
  for (let second = 0; second < 20; second++) {
    lateness.handedOver(1);
    if (second % 5 === 4) lateness.taken(5); // each commit takes five seconds
    await clock.advance(1);
  }
  lateness.at(undefined);
  await clock.advance(100);
  expect(told.map(([file]) => file)).toEqual(['b.vtxrec', undefined]);
  const [from = 0, to = 0] = told.map(([, second]) => second - begun);
  expect([from < 7, to - 20 > 55]).toEqual([true, true]);
  lateness.handedOver(1);
  await clock.advance(2);
  lateness.taken(1);
  await clock.advance(10);
  expect(told).toHaveLength(2);
});
