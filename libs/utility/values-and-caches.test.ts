/*
 * Exercises small value types and object helpers: geometry, lengths, the discarder's handles,
 * lists without duplicates, identifiers and disposal. Each test builds its own objects, so none
 * depends on the order in which the tests run. Several expectations gather results in one array,
 * where the position tells which case failed.
 */
import { Pos2d, Rect2d, Size2d } from 'libs/geometry';
import { disposable, isDisposable } from 'libs/varn-mixins/disposable';
import { withId } from 'libs/varn-mixins/with-id';
import { describe, expect, test } from 'vitest';
import { Discarder } from './discarder';
import { NDimensionalSet } from './set';
import { Size } from './size';
import { generateUUID } from './uuid';

test('points, sizes and rectangles', () => {
  expect(
    Pos2d.from(1, 2)
      .add(Pos2d.from(3, 4))
      .equals(Pos2d.create({ x: 4, y: 6 })),
  ).toBe(true);
  // A negative side makes a size absent, while zero by zero is still a size.
  expect([Size2d.create(-1, 5).isNone, Size2d.create(0, 0).isSome]).toEqual([true, true]);
  expect(Rect2d.from({ left: 0, top: 0, width: 5, height: -1 }).isNone).toBe(true);

  const box = Rect2d.from({ left: 10, top: 20, width: 30, height: 40 }).unwrap();
  // The left edge belongs to the box and the right one does not: x runs from 10 up to but not
  // including 40.
  expect([box.right, box.includes(Pos2d.from(10, 59)), box.includes(Pos2d.from(40, 20))]).toEqual([40, true, false]);
  // Moving sets the corner and does not shift it; a shift would end at 20, 40 instead of 10, 20.
  expect(box.moveTo(Pos2d.zero).moveTo(Pos2d.from(10, 20)).equals(box)).toBe(true);
});

test('lengths', () => {
  const lengths = [
    Size.from(2, new Size(3), 4),
    Size.maxOf(),
    Size.maxOf(-3),
    new Size(-5).padTo(-10),
    new Size(10).limitTo(4),
    new Size(1).add(new Size(2)),
  ];
  expect(lengths.map(({ value }) => value)).toEqual([9, 0, 0, 0, 4, 3]);
});

describe('the discarder', () => {
  test('takes what was not used since it last looked', () => {
    const discarder = new Discarder<string>(2);
    const [a, b, c] = ['A', 'B', 'C'].map(name => discarder.createHandle(name));
    // With a limit of two, the third handle costs the oldest one its object, and that handle then
    // reads null.
    expect([a.obj, b.obj, c.obj]).toEqual([null, 'B', 'C']);
    const reused = discarder.createOrReuseObject();
    // The object itself changes hands: B now belongs to the new handle, and b is left with null.
    expect([b.obj, c.obj, reused.obj]).toEqual([null, 'C', 'B']);
  });

  test('leaves locked objects alone', () => {
    const discarder = new Discarder<string>(2);
    const a = discarder.createHandle('A');
    const b = discarder.createHandle('B');
    // Without the lock A would be the one to go, as in the test before.
    a.lock();
    discarder.createHandle('C');
    expect([a.obj, b.obj]).toEqual(['A', null]);
  });

  test('grows while everything is locked, and shrinks again', () => {
    const discarder = new Discarder<string>(2);
    const handles = ['A', 'B', 'C', 'D'].map(name => {
      const handle = discarder.createHandle(name);
      handle.lock();
      return handle;
    });
    // Locks outweigh the limit of two, so all four objects stay.
    expect(handles.map(({ obj }) => obj)).toEqual(['A', 'B', 'C', 'D']);
    for (const handle of handles) handle.unlock();
    const last = discarder.createHandle('E');
    // Once nothing is locked, a single new handle brings the number of held objects back to two,
    // the newest among them.
    expect([...handles, last].filter(({ obj }) => obj !== null)).toHaveLength(2);
    expect(last.obj).toBe('E');
  });
});

test('records that agree in the named fields count once', () => {
  const records = [
    { name: 'a', category: 'x', note: 1 },
    { name: 'a', category: 'x', note: 2 },
    { name: 'a', category: undefined, note: 3 },
  ];
  // The second record has the key "a:x" of the first and is dropped, although its note differs. An
  // undefined category gives the key "a:", so the third stays.
  expect(new NDimensionalSet(records, ['name', 'category']).toArray()).toEqual([records[0], records[2]]);
});

test('identifiers', () => {
  expect(generateUUID()).toMatch(/^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i);
  class View {
    constructor(readonly title: string) {}
  }
  // Both classes come from the same base and prefix, yet each counts for itself: the first Panel
  // is view1 again.
  const [Lane, Panel] = [withId('view')(View), withId('view')(View)];
  expect([new Lane('a').id, new Lane('b').id, new Panel('c').id, new Panel('d').title]).toEqual([
    'view1',
    'view2',
    'view1',
    'd',
  ]);
});

test('an object knows whether it is alive', () => {
  const seen: string[] = [];
  class Base {
    /**
     * The cast is needed because Base declares no status; the class that extends it adds one.
     */
    dispose() {
      seen.push(`base ${(this as unknown as Dataset).disposableStatus}`);
    }
  }
  class Dataset extends disposable<Dataset>(dataset => seen.push(`function ${dataset.disposableStatus}`))(Base) {}
  const dataset = new Dataset();
  expect([dataset.disposableStatus, isDisposable(dataset), isDisposable(new Base())]).toEqual(['alive', true, false]);
  dataset.dispose();
  // The base's own dispose runs before the function given to disposable. Both still see
  // "disposing"; the status becomes "disposed" only after them.
  expect([...seen, dataset.disposableStatus]).toEqual(['base disposing', 'function disposing', 'disposed']);
});
