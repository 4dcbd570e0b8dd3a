/*
 * Checks how areas of tabs select, sort, empty and store themselves. The tabs carry models that
 * write each event to a shared list, so the tests can compare the order of hiding and disposing as
 * well as the result.
 */
import { Persistable, persistableClass, varnSerializable } from 'libs/persistence';
import { createDeserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { objectNoRefs } from 'libs/persistence/references';
import { createSerialize } from 'libs/persistence/save';
import { autorun } from 'mobx';
import { expect, test } from 'vitest';
import { HierarchicalPanelAreaModel, PanelAreaModel } from './panel-area-model';
import { TabPanelModel } from './tab-panel-model';

/** Notes what happens to the models of tabs with these titles. */
function tabs(...titles: string[]) {
  const events: string[] = [];
  const list = titles.map((title, index) => {
    // The index tells tabs of one title apart: "dispose Region2" is the second Region.
    const note = (event: string) => () => void events.push(`${event} ${title}${index}`);
    const model = { onDidShow: note('show'), onDidHide: note('hide'), dispose: note('dispose') };
    // Only the tab at index 1 has priority 2, so sorting moves it to the front and leaves the
    // others in order.
    return new TabPanelModel(`${index}`, title, () => null, model, index === 1 ? 2 : 1);
  });
  return { list, events };
}

test('a flat area', () => {
  const { list, events } = tabs('A', 'B', 'C');
  const area = new PanelAreaModel(list);
  const seen: unknown[] = [];
  const stop = autorun(() => seen.push(area.selectedTabTitle));
  expect(area.tabs).toBe(list);
  area.selectTabWithTitle('C');
  expect(() => area.selectTabWithTitle('X')).toThrow(
    'Error selecting tab. Panel area does not contain a tab with title: X',
  );
  area.sort();
  // Index 2 is C before and after sorting, so the selected title does not change and the autorun
  // adds nothing to what was seen.
  expect([area.tabTitles, area.selectedTabIndex]).toEqual([['B', 'A', 'C'], 2]);
  area.clear();
  expect([area.selectedTabTitle, area.selectedTabIndex, area.tabsAfter('A')]).toEqual([undefined, 0, []]);
  area.add(tabs('D').list[0]);
  stop();
  expect(seen).toEqual(['A', 'C', undefined, 'D']);
  // Clearing disposes in the sorted order, B first.
  expect(events).toEqual(['dispose B1', 'dispose A0', 'dispose C2']);
});

test('going back hides the deeper views, then disposes them; the one shown stays as it is', () => {
  const { list, events } = tabs('Region', 'Signals', 'Region');
  const area = new HierarchicalPanelAreaModel(list);
  // The title at index 0 also belongs to the last tab. The search takes the first match, so both
  // later tabs go.
  area.selectTab(0);
  expect(events).toEqual(['hide Signals1', 'hide Region2', 'dispose Signals1', 'dispose Region2']);
  expect([area.tabTitles, area.selectedTabTitle]).toEqual([['Region'], 'Region']);
  // An unknown title has no tabs after it, so nothing is hidden or disposed before the error.
  expect(() => area.selectTabWithTitle('X')).toThrow();
  expect(events.length).toBe(4);
});

@persistableClass('Test-PanelAreaOwner')
class Owner extends Persistable {
  @varnSerializable(objectNoRefs()) accessor flat = new PanelAreaModel(tabs('A').list);
  /**
   * Declared as the base class but holding the derived one, which must come back as such.
   */
  @varnSerializable(objectNoRefs()) accessor path: PanelAreaModel = new HierarchicalPanelAreaModel();
}

test('a stored area comes back as one of its kind, without tabs', () => {
  // Going through JSON text leaves only what can really be stored.
  const record = JSON.parse(JSON.stringify(createSerialize(new PersistenceContextImpl())(new Owner())));
  const { flat, path } = createDeserialize(new PersistenceContextImpl())(record) as Owner;
  expect([flat.constructor, flat.tabs, path.constructor]).toEqual([PanelAreaModel, [], HierarchicalPanelAreaModel]);
  expect([record.flat._typeId_, record.path._typeId_]).toEqual(['PanelAreaModel', 'HierarchicalPanelAreaModel']);
});
