import { makeTag, type Tag } from 'libs/chart-dataset/tags';
import { announceName, doWithNames, reverseChange, undoWithNames } from 'libs/undohistory/name-keepers';
import { PrototypeRegion } from 'libs/varn-regions/prototype-region';
import { beforeEach, expect, test } from 'vitest';
import { setGlobalProjectInstance } from './project-access';
import { SearchesModel } from './searches-model';
import { openTestWindow } from './testing/test-window';

const { history } = openTestWindow();
let searches: SearchesModel;
beforeEach(() => {
  searches = new SearchesModel();
  setGlobalProjectInstance({ searches });
  Object.assign(history, { actions: [], currentPositionIndex: -1 });
});

const rat = makeTag('rat', 'SUBJECT');
const lever = makeTag('lever', 'REGION');
const saved = () => searches.savedSearches.map(({ name }) => name);

test('a search is saved once, and undoing takes away only what was added', () => {
  searches.uaSave([rat, lever]);
  searches.setSearchTags([rat]);
  searches.uaSave([lever, rat]);
  expect([saved(), searches.searchTags, searches.activeSearch.tags]).toEqual([['rat, lever'], [], [lever, rat]]);
  history.undo();
  expect(saved()).toEqual(['rat, lever']);
  searches.uaDelete([lever, rat]);
  expect(saved()).toEqual(['rat, lever']);
  searches.uaDelete([rat, lever]);
  expect(saved()).toEqual([]);
  history.undo();
  expect([saved(), history.redoDescription]).toEqual([['rat, lever'], 'Delete saved search']);
});

test('typed tags limit what is shown; without them the active search does', () => {
  expect([searches.channelTags, searches.regionTags]).toEqual([undefined, undefined]);
  searches.uaSetActiveSearch([rat, lever]);
  expect([searches.channelTags, searches.regionTags]).toEqual([undefined, ['lever']]);
  const tags: Tag[] = [makeTag('ECG', 'CHANNEL'), makeTag('ECG', 'REGION'), makeTag('b', 'CHANNEL')];
  for (const tag of tags) searches.uaAddSearchTag(tag);
  expect([searches.channelTags, searches.regionTags]).toEqual([['ECG', 'b'], undefined]);
  const { uaDeleteSearchTag } = searches;
  uaDeleteSearchTag(0);
  expect(searches.channelTags).toEqual(['b']);
  expect(history.actions).toEqual([]);
});

test('a region that is gone is searched for no more', () => {
  searches.setActiveSearch([lever, rat]);
  searches.onDeleteRegion(['lever']);
  expect(searches.activeSearch.tags).toEqual([rat]);
  searches.setActiveSearch([lever]);
  searches.onDeleteRegion(['lever', 'rat']);
  expect(searches.activeSearch.activeSearch).toBe('ALL SESSIONS');
});

test('region types and groups are searched for under their new names, until undo gives the old ones back', () => {
  const type = new PrototypeRegion('lever');
  const prototypes = { change: (_id: string, change: (changed: PrototypeRegion) => void) => change(type) };
  setGlobalProjectInstance({ searches, getProjectModelById: () => ({ prototypes }) });
  searches.uaSave([rat, lever]);
  const names = () => [...saved(), ...searches.activeSearch.tags.map(({ name }) => name)];
  type.uaUpdateName('pedal');
  expect(names()).toEqual(['rat, pedal', 'rat', 'pedal']);
  searches.setSearchTags([makeTag('pedal', 'REGION')]);
  history.undo();
  expect([...names(), ...(searches.regionTags ?? [])]).toEqual(['rat, lever', 'rat', 'lever', 'lever']);
});

test('a region type that was joined with another one parts from it with what was its own', () => {
  const [typed, meant] = [makeTag('Lever', 'REGION'), lever];
  searches.uaSave([typed]);
  searches.uaSave([meant]);
  const step: Parameters<typeof doWithNames>[0] = {};
  const change = { of: 'region type', id: '1', from: 'Lever', to: 'lever', othersHave: 'to' } as const;
  doWithNames(step, false, () => announceName(change));
  expect(saved()).toEqual(['lever', 'lever']);
  undoWithNames(step, () => announceName(reverseChange(change)));
  expect(saved()).toEqual(['Lever', 'lever']);
});
