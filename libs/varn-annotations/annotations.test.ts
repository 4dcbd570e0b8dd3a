// Annotations of a recording over the real engine.
import { MetaDataColors, RecordMode } from 'engine/protocol/enums';
import type { AnnotationRecord } from 'engine/protocol/types';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { SignalSet } from 'libs/chart-dataset/signal-set';
import { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import { makeTickPosition } from 'libs/chart-dataset/types';
import { createDeserialize } from 'libs/persistence/load';
import { MetadataKeyCache } from 'libs/persistence/metadata-key-cache';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { createSerialize } from 'libs/persistence/save';
import type { RecordingUserActionV2 } from 'libs/undohistory/index';
import { readSimpleUserAction, writeUserAction } from 'libs/undohistory/user-action-read';
import { shownPartOf } from 'libs/varn-channels/selections/shown-selection';
import { TestFrames } from 'libs/varn-channels/testing/frames';
import { Selection } from 'libs/varn-selection/selection';
import { getNotificationsStore } from 'libs/varn-state/notifications-store';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { Annotation } from './annotation';
import {
  getAnnotationSignalDropdownOptions,
  getOptionValueFromSignalSetForAnnotationDropdown,
  getSignalSetFromAnnotationDropdownOption,
} from './annotation-signal-options';
import type { StandardAnnotations } from './standard-annotations';
import { type AnnotatedChart, openAnnotatedChart } from './testing/annotated-chart';

/**
 * Set up anew before each test, so that ids, history and annotations of one do not reach the next.
 */
let engine: TestEngine;
let chart: AnnotatedChart;
let annotations: StandardAnnotations;
beforeEach(async () => {
  new TestFrames();
  engine = startEngine();
  chart = await openAnnotatedChart(engine);
  ({ annotations } = chart);
});
afterEach(async () => {
  await engine.stop();
  // The store is shared between tests. Without emptying it, `reports` would also tell the failures
  // of earlier ones.
  getNotificationsStore().notifications.length = 0;
  vi.unstubAllGlobals();
});

/**
 * A function and not a constant, since the dataset is another one in each test.
 */
const all = () => SignalSet.create(chart.dataset);
/**
 * Takes places in the recording's list of signals, counted from 0, and not ids.
 */
const signals = (...places: number[]) => {
  const { ids } = chart.dataset.signals;
  return SignalSet.create(
    chart.dataset,
    places.map(place => ids[place]!),
  );
};
/**
 * Goes the user's way, so each call is a step of its own in the history. Tests that count undos
 * have to count it.
 */
function add(name: string, offset: number, block = 0, signalSet = all()): Annotation {
  annotations.uaCreateAtEnd(makeTickPosition(block, offset), signalSet, name, 3);
  return annotations.mostRecentlyAddedAnnotation!;
}
const names = () => annotations.sorted.map(({ name }) => name);
/**
 * Asks the engine and not the annotations, which shows whether a change was really handed over.
 */
const stored = (): AnnotationRecord[] => chart.dataset.datasetSys.getAllAnnotations();
const reports = () =>
  getNotificationsStore().notifications.map(({ options }) => `${options.title}: ${options.details}`);

describe('a user', () => {
  it('makes, edits, moves and deletes one, and takes each step back and does it again', async () => {
    const { history } = chart;
    const annotation = add('Grip', 500);
    // Each row holds a step, a piece of text that the engine's record must contain after it, and
    // the short and long description that the history then offers for undo.
    const steps: [step: () => unknown, state: string, short: string, long: string][] = [
      [() => annotation.uaSetName('Release'), 'Release', 'Set annotation name', 'from Grip to Release'],
      [() => annotation.uaAddTag('left'), 'left', 'Add annotation tag to Release', 'left'],
      [() => annotation.uaSetColorIndex(7), '"colorIndex":7', 'Set annotation color', 'Release'],
      [
        () => annotation.uaSetTickPos(makeTickPosition(1, 9999)),
        '"offsetInBlock":1999',
        'Adjust annotation position',
        expect.stringMatching(/^[\d.]+ seconds into block 2$/) as string,
      ],
      [
        () => annotation.uaSetSeconds(0, 0.25),
        '"offsetInBlock":250',
        'Set annotation position',
        '0.25 seconds into block 1',
      ],
      [
        () => annotation.uaSetSignalSet(signals(1)),
        '"channelId":"1"',
        'Set annotation Release',
        `from All Signals to ${chart.dataset.signals.at(1)!.displayName}`,
      ],
      [() => annotation.uaDeleteTag(0), '"tags":[]', 'Delete annotation tag from Release', 'left'],
      [() => annotations.uaDelete(annotation), 'none', 'Remove annotation', 'Release'],
    ];
    // The first record of the engine as JSON. When there is none, the word "none" is stringified
    // too and comes out with its quotes.
    const state = () => JSON.stringify(stored()[0] ?? 'none');
    // Starts with the state after the making, so the eight steps lead to nine states.
    const states = [state()];
    for (const [step, part, short, long] of steps) {
      step();
      expect(state()).toContain(part);
      expect([history.nextUndo?.shortDescription, history.nextUndo?.longDescription]).toEqual([short, long]);
      states.push(state());
    }
    // Compares first and undoes afterwards, from the newest state back. The ninth undo therefore
    // takes back the making itself, which is why nothing is left after the loop.
    for (const expected of states.toReversed()) {
      expect(state()).toBe(expected);
      await history.undo();
    }
    expect([state(), annotations.length]).toEqual(['"none"', 0]);
    // The first redo makes the annotation again and must give the first state; the last one
    // deletes it again and must give "none".
    for (const expected of states) {
      await history.redo();
      expect(state()).toBe(expected);
    }
    // Failures in actions can end as notifications instead of exceptions, so an empty list is part
    // of the proof.
    expect(reports()).toEqual([]);
  });

  it('types a name in one step, whose undo brings back the first', async () => {
    const annotation = add('', 10);
    // Three names in a row for one annotation, as typing gives them, are to become a single step
    // from the empty name to "Grip".
    for (const name of ['G', 'Gr', 'Grip']) annotation.uaSetName(name);
    // A second annotation adds two steps of its own, its making and its naming. The naming must
    // not melt into the step of the first, although both are of the same kind.
    add('Other', 20).uaSetName('Another');
    // These two undos take back "Another" and then the making of "Other".
    await chart.history.undo();
    await chart.history.undo();
    // "untitled" stands for the empty name that was there before "G", which shows that the merged
    // step kept the oldest value.
    expect(chart.history.nextUndo?.longDescription).toBe('from untitled to Grip');
    await chart.history.undo();
    expect(names()).toEqual(['']);
  });

  it('makes one for a selection, which then shows its properties', () => {
    // Just the two fields that the making needs; hence the cast to never where it is passed.
    const selection = { leftTickPos: makeTickPosition(0, 70), signalSet: signals(2) };
    expect(() => annotations.uaCreateFromSelection({ shownSelection: undefined })).toThrow(
      'there is not a valid selection',
    );
    annotations.uaCreateFromSelection({ shownSelection: selection as never });
    expect(annotations.active).toMatchObject({ name: '', tickPos: { offsetInBlock: 70 }, colorIndex: 4 });
    expect(annotations.active!.signalSet.isEqualTo(signals(2))).toBe(true);
    annotations.setActive(undefined);
    expect(annotations.active).toBeUndefined();

    // The signal now claims to be calculated. `getChannelIdForNew` then answers "ALL", and since
    // the recording has a single subject, none is named beside it: one signal selected, all
    // signals marked.
    vi.spyOn(chart.dataset.signals.at(2)!, 'isCalculated', 'get').mockReturnValue(true);
    annotations.uaCreateFromSelection({ shownSelection: selection as never });
    expect([annotations.active!.signalSet.isAll, chart.history.nextUndo?.longDescription]).toEqual([
      true,
      'across all channels',
    ]);
  });

  it('makes one for signals of one subject, which is none of the others', async () => {
    const { dataset } = chart;
    const ids = dataset.signals.ids;
    // The name of the marked signals, and how the history describes the making. The two have to
    // agree.
    const tell = () => [annotations.active!.signalSet.displayName, chart.history.nextUndo?.longDescription];
    const create = (...places: number[]) => {
      const selection = { leftTickPos: makeTickPosition(0, 70), signalSet: signals(...places) };
      annotations.uaCreateFromSelection({ shownSelection: selection as never });
      return tell();
    };
    await dataset.subjects.uaSetMultiSubject(true);
    // The recording may have several subjects now, but its signals still share one. Naming it
    // would say no more than "ALL", so it is left out.
    expect(create(0, 1)).toEqual(['All Signals', 'across all channels']);
    // Signals 0 and 1 go to carl, the rest to dora.
    for (const [place, signal] of dataset.signals.all.entries()) await signal.uaSetSubject(place < 2 ? 'carl' : 'dora');
    expect(create(0, 1)).toEqual(['carl', 'in carl']);
    // In the engine's terms a subject is "ALL" with a name beside it; neither signal is named.
    expect(annotations.active!.sys).toMatchObject({ channelId: 'ALL', properties: { subject: 'carl' } });
    // Signal 1 is carl's and signal 2 is dora's. Two names are found, so none is kept.
    expect(create(1, 2)).toEqual(['All Signals', 'across all channels']);
    // One signal is named by its own id, and its subject plays no part.
    expect(create(0)[0]).toBe(dataset.signals.at(0)!.displayName);

    // The chart shows the lanes of one subject, and time was selected over all.
    const lane = (id: string, place: number) => ({ id, signalIds: [ids[place]!] });
    // A and B show carl's signals, C one of dora's.
    const lanes = [lane('A', 0), lane('B', 1), lane('C', 2)];
    const channels = { all: lanes, get: (id: string) => lanes.find(one => one.id === id) };
    // The selection names no lanes and so covers all three, dora's included. That is why the first
    // attempt gives all signals.
    const selection = new Selection(dataset, channels, makeTickPosition(0, 5), makeTickPosition(0, 9));
    annotations.uaCreateFromSelection({ shownSelection: selection });
    expect(tell()[0]).toBe('All Signals');
    // With C not shown, `shownPartOf` leaves the signals of A and B, and these are carl's alone.
    const shown = lanes.slice(0, 2).map(descriptor => ({ descriptor }));
    annotations.uaCreateFromSelection({ shownSelection: shownPartOf(selection, shown) });
    expect(tell()[0]).toBe('carl');
  });

  it('a tag that is there is not added, so that no undo takes it away', async () => {
    const annotation = add('Grip', 5);
    annotation.uaAddTag('left');
    // The second call leaves no step in the history, so the one undo below reaches the first.
    annotation.uaAddTag('left');
    await chart.history.undo();
    expect(annotation.tags).toEqual([]);
  });

  it('all signals stay all when the choice is done again', async () => {
    const annotation = add('Grip', 5, 0, signals(0));
    // From one signal to all, a choice that the redo has to keep as "all" and not as a list of the
    // signals present.
    annotation.uaSetSignalSet(all());
    await chart.history.undo();
    expect(annotation.signalSet.isEqualTo(signals(0))).toBe(true);
    await chart.history.redo();
    // Both are checked: what the set says, and what the record holds for the engine.
    expect([annotation.signalSet.isAll, annotation.sys.channelId]).toEqual([true, 'ALL']);
  });

  it('cannot move one that a stimulus made', () => {
    const annotation = add('Pulse', 5);
    // Gives the object a record as a stimulus would leave it. Nothing is sent to the engine, so
    // the test concerns the object's own refusal.
    annotation.initSys({ ...annotation.sys, properties: { tags: [], colorIndex: 1, source: 'stimulator' } });
    // Ignored without an error; the offset stays 5.
    annotation.uaSetTickPos(makeTickPosition(0, 50));
    expect([annotation.canBeDeleted, annotation.tickPos.offsetInBlock]).toEqual([false, 5]);
  });
});

it('a preset brings its name, colour and tags', async () => {
  // The tags come without a type and in an order that is not alphabetic, for the two checks below.
  const data = { annotationName: 'Grip', color: 7, tags: [{ name: 'b' }, { name: 'a' }] };
  annotations.uaCreateAnnotationPreset(makeTickPosition(0, 10), all(), data);
  const { mostRecentlyAddedAnnotation: made } = annotations;
  // The same tags in another order match. With an empty list the lengths 2 and 0 differ, which is
  // enough for a no.
  expect([made!.matches('Grip', 7, [{ name: 'a' }, { name: 'b' }]), made!.matches('Grip', 7, [])]).toEqual([
    true,
    false,
  ]);
  // The order given is kept in the engine, although `matches` does not look at it.
  expect(stored()[0]!.properties.tags.map(({ name }) => name)).toEqual(['b', 'a']);
  // Name, colour and tags came in one step, so one undo removes them all.
  await chart.history.undo();
  expect(stored()).toEqual([]);
});

it('after a deletion one beside it becomes active, while more than one is left', () => {
  // A to D stand at 0, 10, 20 and 30. The last one made is the active one, and the gap in the
  // pattern skips C.
  const [first, second, , last] = ['A', 'B', 'C', 'D'].map((name, index) => add(name, index * 10));
  annotations.deleteAnnotation(second!.id);
  // B was not active, so its deletion leaves D active.
  expect(annotations.active?.name).toBe('D');
  annotations.deleteAnnotation(last!.id);
  // D was active and goes; of A and C, its neighbour C takes over.
  expect(annotations.active?.name).toBe('C');
  annotations.deleteAnnotation(first!.id);
  // Only C is left now. Nothing stays active, not even C, which was, and the properties shown are
  // the default ones again.
  expect([annotations.active, chart.activeProperties.id]).toEqual([undefined, 'Default']);
});

it('finds those in a range, the active one after others at its place', () => {
  // B and C share a place, so that the order between them can be tested.
  const [a, b] = [add('A', 10), add('B', 20), add('C', 20), add('D', 30)];
  const inRange = (start: number, end: number, block = 0) =>
    annotations
      .getAnnotationsInRange(makeTickPosition(block, start), makeTickPosition(0, end))
      .map(({ name }) => name)
      .join('');
  // Both ends belong to the range, and fractions are widened outwards: 10.4 to 19.2 still finds A
  // at 10 and both at 20. A start in block -1 finds nothing.
  expect([inRange(10.4, 19.2), inRange(11, 30), inRange(0, 50, -1)]).toEqual(['ABC', 'BCD', '']);
  annotations.setActive(b);
  // The active B comes last, behind C at the same place and behind D too.
  expect(inRange(0, 30)).toBe('ACDB');
  annotations.setActive(a);
  // The active A keeps its place at the front, and is not found at all when the range starts after
  // it.
  expect([inRange(0, 30), inRange(11, 30)]).toEqual(['ABCD', 'BCD']);
  const rightMost = annotations.getRightMostAnnotationInRange(makeTickPosition(0, 0), makeTickPosition(0, 25));
  // B and C both stand at 20, the last place before 25, and the later one is given.
  expect(rightMost?.name).toBe('C');
});

it('goes and comes back with the data around it', () => {
  const { dataset } = chart;
  // Each is named after its first offset, so that the names tell where it was.
  for (const offset of [100, 500, 900]) add(String(offset), offset);
  // The engine deletes first and the dataset is told afterwards; the undo further down keeps the
  // same order.
  dataset.datasetSys.deleteDataSys('deletion', 0, 400, 0, 600);
  dataset.postDeleteData(makeTickPosition(0, 400), makeTickPosition(0, 600));
  // 500 lay in the gap and is gone. The cut splits the block at 600, so what was at 900 is now at
  // 300 in block 1.
  expect(
    annotations.sorted.map(({ name, tickPos }) => `${name} ${tickPos.blockIndex}:${tickPos.offsetInBlock}`),
  ).toEqual(['100 0:100', '900 1:300']);
  dataset.datasetSys.undoDeleteDataSys('deletion');
  dataset.postUndoDeleteData(makeTickPosition(0, 400), []);
  // The one from the gap is back without having been made again.
  expect(names()).toEqual(['100', '500', '900']);
  expect(reports()).toEqual([]);
});

it('stays away when its making is undone while it is hidden with deleted data', () => {
  const { dataset } = chart;
  const annotation = add('Grip', 500);
  // The range 400 to 600 takes the annotation at 500 out of sight, but it is to return with the
  // data.
  dataset.datasetSys.deleteDataSys('deletion', 0, 400, 0, 600);
  dataset.postDeleteData(makeTickPosition(0, 400), makeTickPosition(0, 600));
  // Done while it is hidden, as the undo of its making would do. The annotations have to remember
  // this.
  annotations.deleteAnnotation(annotation.id);
  dataset.datasetSys.undoDeleteDataSys('deletion');
  dataset.postUndoDeleteData(makeTickPosition(0, 400), []);
  // Neither the list nor the engine may have it again after the data has returned.
  expect([annotations.length, stored()]).toEqual([0, []]);
});

it('is stored with its recording; what the engine has lost is reported and let go', () => {
  const [first, second] = [add('A', 10), add('B', 20), add('C', 30)];
  // The way through JSON text leaves nothing but plain values, as in a stored project.
  const record = JSON.parse(JSON.stringify(createSerialize(new PersistenceContextImpl())(annotations)));
  // Each call builds new annotations from the same stored record, one for each case below.
  const read = () => createDeserialize(new PersistenceContextImpl())<StandardAnnotations>(record);
  const again = read();
  // All three ids are still known to the engine, so nothing is reported.
  again.init(chart.dataset);
  expect(again.sorted.map(({ name }) => name)).toEqual(['A', 'B', 'C']);
  expect(reports()).toEqual([]);

  // Deleted in the engine directly, so the stored record still expects all three.
  for (const { id } of [first, second]) chart.dataset.datasetSys.deleteAnnotation(Number(id));
  const poorer = read();
  poorer.init(chart.dataset);
  // C alone is found. The other two are let go and do not stop the loading.
  expect(poorer.length).toBe(1);
  expect(reports()[0]).toMatch(
    `Annotations are missing: An annotation in the recording: ${chart.dataset.metadata.name} was not loaded`,
  );
  // The report gives both counts, 3 and 1, and the ids that were missed.
  expect(reports()[0]).toMatch(
    `expected in the recording was 3 but 1 were loaded. Id(s) of missing annotations: ( ${first.id}, ${second!.id} )`,
  );
});

it('what is marked on a block that is only monitored goes with it, from the history too', async () => {
  const { dataset, history, run } = chart;
  // On block 1, which is recorded. The monitored block that follows will have the index 2.
  const kept = add('kept', 100, 1);
  // Taken after the making of "kept", so that the counts below tell only what came later.
  const steps = history.actions.length;
  await run.sample(true, RecordMode.kMonitor);
  // Lets the monitored block fill, so that there is data to mark at offset 100.
  await engine.clock.advance(1);
  const passing = add('passing', 100, 2);
  // With its making this gives two steps on the monitored block.
  passing.uaSetName('renamed');
  // As long as the block is there, its steps can be undone and redone like others.
  await history.undo();
  await history.undo();
  expect(names()).toEqual(['kept']);
  await history.redo();
  await history.redo();
  expect([names(), history.actions.length]).toEqual([['kept', 'renamed'], steps + 2]);
  // Neither goes over to the other's data.
  kept.uaSetTickPos(makeTickPosition(2, 50));
  // Asked to go back to block 1, it stays in block 2, at its start. "kept" likewise stays in block
  // 1 when asked to go to block 2.
  passing.uaSetTickPos(makeTickPosition(1, 50));
  expect([kept, passing].map(({ tickPos }) => tickPos.blockIndex)).toEqual([1, 2]);
  // What is stored holds the recorded annotation alone.
  const { items } = createSerialize(new PersistenceContextImpl())(annotations.state) as { items: object };
  expect(Object.keys(items)).toEqual([kept.id]);

  await run.sample(false);
  // The new recording takes the place of the monitored block, so there are three blocks and not
  // four. The steps on "passing" leave the history with it, and of the later ones the move of
  // "kept" remains: hence one more than at the start.
  await chart.record(1);
  expect([names(), dataset.blocks.length, history.actions.length]).toEqual([['kept'], 3, steps + 1]);
  // Takes back the move; the annotation itself stays.
  await history.undo();
  expect(names()).toEqual(['kept']);
  // Takes back the making. Nothing of "passing" stood in between.
  await history.undo();
  expect(names()).toEqual([]);
});

it('a stored deletion is read back, also of one that a device made without a colour', async () => {
  const annotation = add('Grip', 40, 0, signals(1));
  // A record as a device may leave it: no flags set and no colour among the properties. The
  // deletion has to store this one.
  annotation.initSys({ ...annotation.sys, flags: 0, properties: partialImpl({ tags: [] }) });
  annotations.uaDelete(annotation);
  const action = chart.history.nextUndo as RecordingUserActionV2;
  // Written and turned into text, so that reading starts from plain values and not from live
  // objects.
  const record = JSON.parse(JSON.stringify(writeUserAction(action, new PersistenceContextImpl())));
  const read = readSimpleUserAction(record, new PersistenceContextImpl()) as RecordingUserActionV2;
  // An action that was read has no recording yet and needs one before it can look up anything.
  read.setActionSubject(chart.recording);
  // Called directly, since the action that was read is not in the chart's history.
  read.performUndo();
  // It returns under its old id, and the 0 in the flags is kept and not taken for missing.
  expect(stored()).toMatchObject([{ id: Number(annotation.id), name: 'Grip', channelId: '1', flags: 0 }]);
  // `writeAnnotationSys` puts gray where there is no colour, so the record that comes back has
  // one.
  expect(stored()[0]!.properties.colorIndex).toBe(MetaDataColors.kGray);
});

describe('the choice of signals', () => {
  it('offers all, subjects and recorded signals, and gives each back', () => {
    const { dataset } = chart;
    dataset.subjects.setMultiSubject(true);
    // One signal gets a subject with a name. The other three have none and add no option, so a
    // single subject is offered.
    dataset.signals.at(0)!.setSubject(new SubjectDescriptor('Rat 1'));
    const options = getAnnotationSignalDropdownOptions(dataset);
    expect(options.map(({ type }) => type)).toEqual(['all', 'subject', 'signal', 'signal', 'signal', 'signal']);
    // Each text is turned into a set of signals and back, and has to come out unchanged.
    for (const { value } of options) {
      const signalSet = getSignalSetFromAnnotationDropdownOption(dataset, value);
      expect(getOptionValueFromSignalSetForAnnotationDropdown(signalSet)).toBe(value);
    }
  });

  it('keeps a value that the recording does not know, which stands for all signals', () => {
    const { dataset } = chart;
    // The unknown value is put first and selected, so that the drop-down can go on showing it.
    const [first] = getAnnotationSignalDropdownOptions(dataset, 'Force');
    expect(first).toEqual({ id: 'Force', value: 'Force', type: 'custom', selected: true });
    expect(getSignalSetFromAnnotationDropdownOption(dataset, 'Force').isAll).toBe(true);
  });
});

it('counts metadata keys once, also of one that comes only with its block after the window was restarted', () => {
  const { dataset } = chart;
  const keys = new MetadataKeyCache();
  // Puts a cache of the test's own in the dataset, where the references can be counted.
  Object.assign(dataset, { metadataAccess: keys });
  const { id } = add('Stimulus', 10);
  // The stored record with metadata of a stimulator added; the key to be counted is "Waveform".
  const record = {
    ...stored()[0]!,
    properties: { tags: [], colorIndex: 1, metadata: { stimulator: { Waveform: { prefixedValue: 1 } } } },
  };
  // Goes to the engine alone, so the annotations learn of the metadata only when they are set up
  // again.
  dataset.datasetSys.updateAnnotation(record);
  const count = () => keys.write().cache.annotation?.stimulator?.Waveform?.refs;
  // Empties the collection, as after a restart, so that `init` has to take the record from the
  // engine.
  annotations.items.clear();
  annotations.init(dataset);
  // Now the engine says that the annotation is still to come with its block, and a second `init`
  // meets a key that has been counted.
  const isToCome = vi.spyOn(dataset.datasetSys, 'isAnnotationToCome').mockReturnValue(true);
  annotations.init(dataset);
  // Still 1, although `init` ran twice.
  expect(count()).toBe(1);
  isToCome.mockRestore();
  annotations.deleteAnnotation(id);
  // The last reference is gone, and the entry for the key with it.
  expect(count()).toBeUndefined();
});
