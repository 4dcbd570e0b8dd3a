/*
 * Checks that names stay unique within a subject and that undoing restores them exactly. Random
 * walks rename channels, move them between subjects and take them away or bring them back; each
 * step is then undone, last one first. A fixed case shows who gives way when a channel returns.
 */
import { makeRandom } from 'libs/varn-testing/make-random';
import { expect, test } from 'vitest';
import { ChannelNames, type NamedChannel } from './channel-names';

type Channel = NamedChannel & { subject: string };
const kDefaults = ['ECG', 'EMG', 'ECG', 'Pulse', 'EMG', 'ECG'];

function makeChannels() {
  const all = kDefaults.map((defaultName, place): Channel => {
    const precedences = { precedence: place, otherPrecedence: place, defaultPrecedence: place };
    return { id: String(place), subject: '', wantedName: '', name: '', defaultName, ...precedences };
  });
  const away = new Set<Channel>();
  const names = new ChannelNames<Channel>({
    get named() {
      return all.filter(channel => !away.has(channel));
    },
    get lastPrecedence() {
      // Counts channels that are away too, so that a precedence newly given out cannot equal one
      // that comes back.
      return Math.max(...all.flatMap(one => [one.precedence, one.otherPrecedence, one.defaultPrecedence]));
    },
    subjectOf: ({ subject }) => subject,
    defaultNameOf: ({ defaultName }) => defaultName,
  });
  names.settle();
  const look = () => all.filter(one => !away.has(one)).map(({ id, subject, name }) => `${id} ${subject}: ${name}`);
  return { all, away, names, look };
}

test.each([1, 2, 3, 4, 5, 6, 7, 8])('each has a name of its own, and an undo gives all of them back: walk %i', seed => {
  const { pick } = makeRandom(seed);
  const { all, away, names, look } = makeChannels();
  const undos: { undo: () => void; before: string[] }[] = [];
  const steps = {
    rename(channel: Channel) {
      const { wantedName } = channel;
      names.rename(channel, pick(['', 'ECG', 'EMG', 'ECG (1)', 'Left']));
      return () => names.rename(channel, wantedName);
    },
    move(channel: Channel) {
      const { subject } = channel;
      const move = (to: string) => names.changeSubjects(() => Object.assign(channel, { subject: to }));
      move(pick(['', 'anna', 'bert']));
      return () => move(subject);
    },
    comeOrGo(channel: Channel) {
      // Toggles: delete answers false for a channel that is not away, and only then is it added.
      // The same call is therefore its own undo.
      const change = () => names.changeChannels(() => away.delete(channel) || away.add(channel));
      change();
      return change;
    },
  };
  for (let step = 0; step < 200; step++) {
    // The getter builds new objects, so later steps do not alter this snapshot.
    const { order } = names;
    const before = look();
    const change = pick(Object.values(steps))(pick(all));
    const undo = () => {
      change();
      // Reversing the change alone would leave the channel with a new, last precedence; the stored
      // order brings back both precedences and names.
      names.order = order;
    };
    undos.push({ undo, before });
    // Cuts off the one-digit id and its space, which would make every entry unique.
    const now = look().map(text => text.slice(2));
    expect(new Set(now).size, now.join()).toBe(now.length);
  }
  for (const { undo, before } of undos.reverse()) {
    undo();
    expect(look()).toEqual(before);
  }
});

test('what comes back leaves the names to those that are there', () => {
  const { all, away, names, look } = makeChannels();
  const [first, second] = all as [Channel, Channel];
  names.changeChannels(() => away.add(first));
  names.rename(second, 'ECG');
  names.changeChannels(() => away.delete(first));
  // The rename gives channel 1 precedence 6, behind 2 and 5, which also ask for ECG. Channel 0
  // returns with 7 and chooses last.
  expect(look().slice(0, 3)).toEqual(['0 : ECG (3)', '1 : ECG (2)', '2 : ECG']);
});
