// @vitest-environment jsdom
import { screen, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { RecordMode } from 'engine/protocol/enums';
import { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import { SubjectSet } from 'libs/chart-dataset/subject-set';
import { makeTag, type Tag } from 'libs/chart-dataset/tags';
import { makeSmallDataset } from 'libs/chart-dataset/testing/small-dataset';
import { preparePageForPopups } from 'libs/components/testing/prepare-page-for-popups';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import { DeviceManager } from 'libs/device-manager/device-manager';
import { UndoHistory } from 'libs/undohistory/undo-history';
import { setProjectUndoHistory } from 'libs/undohistory/undo-history-access';
import { Group } from 'libs/varn-groups/group';
import { Groups } from 'libs/varn-groups/groups';
import { kScheduledRecordingsModelId } from 'libs/varn-project/known-models';
import { setGlobalProjectInstance } from 'libs/varn-project/project-access';
import { SearchesModel } from 'libs/varn-project/searches-model';
import { Recording } from 'libs/varn-recordings/recording';
import { RecordingPersistState } from 'libs/varn-recordings/recording-base';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { ISetDatasetSamplingFakeSys, requireCast } from 'libs/zorbel-sys/zorbel-interfaces';
import { MockRecording } from 'services/dev-checks/testing/mock-recording';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { GroupNavigation } from './group-navigation';
import { GroupsContainer } from './groups-container';
import { RecordingsListModel } from './recordings-list-model';
import { type ListedRecordings, makeRecordingsListOptions } from './recordings-list-options';
import { RecordingsSearch } from './recordings-search';
import { describeData } from './subjects-list-item';

preparePageForPopups();

/**
 * What a test leaves out becomes one ECG signal, no tags, a date of today and an open recording.
 */
interface Described {
  name: string;
  /** "name" or "name/subject" */
  signals?: string[];
  tags?: Tag[];
  daysAgo?: number;
  isOpen?: boolean;
}

function makeRecording({ name, signals = ['ECG'], tags = [], daysAgo = 0 }: Described): Recording {
  const dataset = makeSmallDataset(...signals);
  // A fixed id made from the name lets the tests write out the ids they expect, for the schedule's
  // source and for what was navigated to.
  dataset.id = `Recordings/${name}.vtxrec`;
  for (const tag of tags) dataset.metadata.addTag(tag);
  // One block.
  const sampling = requireCast(ISetDatasetSamplingFakeSys, dataset.datasetSys);
  // The block made here is what the row later describes as "1 block".
  sampling.startSampling(100);
  sampling.stopSampling();
  const date = new Date(Date.now() - daysAgo * 86_400_000);
  // The holders and the model's counts both take the date from this method, so one mock keeps the
  // list and its numbers in agreement.
  vi.spyOn(dataset, 'getDateOfCreationOrLastRecording').mockReturnValue(date);
  return new Recording(new RecordingPersistState(dataset, new DeviceManager()));
}

const navigated: SubjectSet[] = [];
let searches: SearchesModel;
let groups: Groups;
/**
 * Kept outside the setup so that a test can spread it and replace a single member.
 */
let project: object;

// The project and the undo history are global and would otherwise carry over from one test to the
// next. The navigated array is emptied in place because the chart's callback holds on to that same
// array.
beforeEach(() => {
  navigated.length = 0;
  searches = new SearchesModel();
  groups = new Groups();
  // Finding no model by id means that no schedule runs, so the recordings are ordered by name
  // alone.
  project = { createSession() {}, searches, groups, getProjectModelById: () => undefined };
  setGlobalProjectInstance(project);
  setProjectUndoHistory(new UndoHistory());
});

function makeList(described: Described[], persistState = true): RecordingsListModel {
  const all = described.map(one => ({ ...one, recording: makeRecording(one) }));
  const open = all.filter(({ isOpen = true }) => isOpen).map(({ recording }) => recording);
  // Each described recording gets a holder, but only the open ones can be reached as a Recording.
  // A closed one has no subjects and the current date. The holders' tags stay empty even if the
  // dataset has some, so the tests of tags rely on the datasets.
  const recordings: ListedRecordings = {
    recordingHolders: all.map(({ name, recording, isOpen = true }) => ({
      recordingId: recording.id,
      name,
      tags: [],
      subjects: isOpen ? recording.dataset.subjects.items : [],
      dateOfCreationOrLastRecording: isOpen ? recording.dataset.getDateOfCreationOrLastRecording() : new Date(),
    })),
    allRecordings: open,
    allSubjectSets: [],
    allSubjects: open.flatMap(({ dataset }) => dataset.subjects.items),
    getAllTags: () => open.flatMap(({ dataset }) => dataset.metadata.getTags(undefined, true)),
    // Searches the open ones only, which is what keeps a closed recording out of the items.
    get: (id: string) => open.find(recording => recording.id === id),
  };
  // Goes both to the options, which navigate with it, and to the model, which asks it what is
  // shown. It does not set isMissing, so choosing a row ends up in navigated and not in the empty
  // selection callback.
  const chart = {
    chartView: { recording: { id: 'Recordings/ant.vtxrec' } },
    uaNavigateToSubjectSet: (subjectSet: SubjectSet) => void navigated.push(subjectSet),
  };
  const options = makeRecordingsListOptions(() => {}, recordings, groups, chart, undefined);
  return new RecordingsListModel(options, searches, groups, recordings, chart, persistState);
}

/**
 * A whole recording has no subject, and the filter drops the gap: "Day 1" stays as it is, while a
 * subject gives "Day 1,ines".
 */
const namesOf = (list: RecordingsListModel) =>
  list.items.map(({ nameAccess, subjectSet }) =>
    [nameAccess(), subjectSet.subject?.displayName].filter(Boolean).join(),
  );

test('recordings are listed by name, whatever their capitals; those that are not open only count', () => {
  const list = makeList([{ name: 'bee' }, { name: 'Cat', isOpen: false }, { name: 'Ant' }]);
  expect(namesOf(list)).toEqual(['Ant', 'bee']);
  // The running schedule names bee as its source, which moves it ahead of Ant. The project must be
  // in place before the items are read, because the source is looked up at that point.
  const schedule = { state: { sourceRecordingId: 'Recordings/bee.vtxrec' }, sampler: { state: { enabled: true } } };
  setGlobalProjectInstance({
    ...project,
    getProjectModelById: (id: string) => (id === kScheduledRecordingsModelId ? schedule : undefined),
  });
  expect(namesOf(makeList([{ name: 'Ant' }, { name: 'bee' }]))).toEqual(['bee', 'Ant']);
  // There is one holder and no open recording, so this reason wins over the usual text for an
  // empty list.
  renderInTheme(<GroupsContainer model={makeList([{ name: 'Cat', isOpen: false }])} />);
  expect(screen.getByText('None of the recordings is open.')).toBeTruthy();
});

// The periods overlap: a recording of today is also found by WEEK. Within a period the order is by
// name, so "new" precedes "recent".
test.each([
  ['TODAY', ['new'], 1],
  ['WEEK', ['new', 'recent'], 2],
  ['OLDER', ['old'], 1],
] as const)('the search %s finds %j', (search, names, count) => {
  // Must come before makeList, which works out the dates from the current time. Only Date is
  // faked, and real timers keep running.
  vi.useFakeTimers({ toFake: ['Date'] }); // no midnight comes in between
  onTestFinished(() => void vi.useRealTimers());
  const list = makeList([{ name: 'old', daysAgo: 800 }, { name: 'new' }, { name: 'recent', daysAgo: 5 }]);
  list.setActiveSearch(search);
  // The list filters the holders while the number comes from the datasets, so both ways are
  // checked against each other.
  expect([namesOf(list), list.numberOfItemsInSearch(search)]).toEqual([names, count]);
});

test('tags narrow what is found to subjects and signals; members of a group need no other tag', () => {
  const baseline = makeTag('baseline');
  const list = makeList([
    { name: 'Day 1', signals: ['ECG/Ines', 'EMG/Jonas'], tags: [baseline] },
    { name: 'Day 2', signals: ['ECG/Ines'] },
  ]);
  // The tag belongs to Day 1 as a whole and so holds for both of its subjects, while Day 2 drops
  // out.
  list.setActiveSearch('ALL SUBJECTS');
  list.search.addTag(baseline);
  expect(namesOf(list)).toEqual(['Day 1,ines', 'Day 1,jonas']);
  // Ines has only an ECG in Day 1 and is no longer found. Jonas remains, with his set narrowed to
  // the matching channel.
  list.search.addTag(makeTag('EMG', 'CHANNEL'));
  expect(list.items.map(({ subjectSet }) => [subjectSet.subject?.name, subjectSet.channels])).toEqual([
    ['jonas', ['EMG']],
  ]);

  groups.addGroup(new Group('1', 'Runners', [new SubjectDescriptor('Ines')]));
  // Removes EMG, which stands at index 1, and leaves baseline at index 0. With the group added,
  // Ines is found in Day 2 as well, although that recording lacks baseline, and Jonas is not found
  // although his has it.
  list.search.deleteTag(1);
  list.search.addTag(makeTag('Runners', 'GROUP'));
  expect(namesOf(list)).toEqual(['Day 1,ines', 'Day 2,ines']);
  // A tag that is already part of the search is not suggested again.
  expect(list.search.getAllTagSuggestions(list.search.searchTags)).not.toContainEqual(makeTag('Runners', 'GROUP'));
});

test('a saved search lists what it finds until it is deleted', async () => {
  const tags = [makeTag('baseline')];
  const list = makeList([{ name: 'Day 1', tags }, { name: 'Day 2' }]);
  searches.save([makeTag('control')]);
  searches.save(tags);
  // Two saved searches now have equal tags. The delete below must take away both, or the search
  // would still count as saved and the list would not become empty.
  searches.setTagsOf('0', tags); // as when a name that it had is changed to the other one
  // No active search is set in this test: after the calls above the saved one is active already. A
  // tag search lists subjects, hence the "No subject" of a signal that names none.
  expect([namesOf(list), list.numberOfItemsInSearch(tags)]).toEqual([['Day 1,No subject'], 1]);
  searches.delete(tags);
  expect(list.items).toEqual([]);
  renderInTheme(<GroupsContainer model={list} />);
  expect(screen.getByText(/^This search was removed/)).toBeTruthy();
  await userEvent.click(screen.getByRole('button', { name: 'Show all recordings' }));
  // Back at ALL SESSIONS the rows are whole recordings again, so the subject is gone from the
  // names.
  expect(namesOf(list)).toEqual(['Day 1', 'Day 2']);
  expect(screen.queryByText(/^This search was removed/)).toBeNull();
});

// With persistState false, both the typed tags and the active search stay in the list. The
// project's searches keep their initial state. The same tag added twice is kept twice.
test('a list of its own leaves the search of the project alone', () => {
  const list = makeList([{ name: 'Day 1' }], false);
  const tag = makeTag('baseline');
  list.search.addTag(tag);
  list.search.addTag(tag);
  list.setActiveSearch('TODAY');
  expect([list.search.searchTags, searches.searchTags, searches.activeSearch.searchType]).toEqual([
    [tag, tag],
    [],
    'ALL SESSIONS',
  ]);
});

test('in a project without a chart, choosing a recording selects it', () => {
  const selected: SubjectSet[] = [];
  const chart = { isMissing: true, uaNavigateToSubjectSet: () => expect.unreachable() };
  const recordings = partialImpl<ListedRecordings>({});
  const options = makeRecordingsListOptions(one => selected.push(one), recordings, groups, chart, undefined);
  const chosen = new SubjectSet({ recordingId: 'a' });
  options.onNavigateToSubjectSet(chosen);
  expect(selected).toEqual([chosen]);
});

test('the search has the keyboard, but not while keys may mark what happens', () => {
  const list = makeList([{ name: 'Day 1' }]);
  const { unmount } = renderInTheme(<RecordingsSearch model={list.search} />);
  expect(document.activeElement).toBe(screen.getByRole('combobox'));
  // Takes the focused field off the page, so that the second rendering starts with the focus on
  // the body.
  unmount();
  // Set on the prototype, so it holds for the recording that makeList has already made. It is
  // restored at the end, or later tests would see sampling recordings.
  vi.spyOn(Recording.prototype, 'isSampling', 'get').mockReturnValue(true);
  renderInTheme(<RecordingsSearch model={list.search} />);
  expect(document.activeElement).toBe(document.body);
  vi.restoreAllMocks();
});

test('a search is typed, chosen from and saved', async () => {
  // The name looks like markup on purpose: it has to be shown letter for letter in the options,
  // the rows and the sidebar.
  const list = makeList([{ name: 'Day 1', tags: [makeTag('<b>ase')] }, { name: 'Day 2' }]);
  renderInTheme(
    <>
      <RecordingsSearch model={list.search} />
      <GroupNavigation model={list} hovered />
      <GroupsContainer model={list} />
    </>,
  );
  expect(screen.getByText('No saved searches')).toBeTruthy();
  await userEvent.type(screen.getByRole('combobox'), '<b');
  expect(screen.getByRole('option').textContent).toBe('<b>ase');
  await userEvent.keyboard('{Enter}');
  // A function, because the rows change with each step and have to be looked up again.
  const rows = () => screen.getAllByRole('listitem', { name: 'recording results' });
  // The text of the cells is joined without spaces, so "Day 1" and "1 block" run together as "Day
  // 11 block".
  expect(rows().map(row => row.textContent)).toEqual(['Day 11 block, 1 recorded signal<b>ase']);

  await userEvent.click(screen.getByRole('button', { name: 'group save button' }));
  // Saving also makes the search the active one. The pattern fixes only the start of the name,
  // leaving room for what else the row contains.
  expect(screen.getByRole('button', { name: /^<b>ase/ })).toHaveProperty('ariaPressed', 'true');
  await userEvent.click(within(rows()[0]!).getByRole('button'));
  // The tag is not a channel, so the chart is sent to the recording without a choice of channels.
  expect(navigated.map(({ recordingId, channels }) => [recordingId, channels])).toEqual([
    ['Recordings/Day 1.vtxrec', undefined],
  ]);
  await userEvent.click(screen.getByRole('button', { name: 'Remove this search from saved searches' }));
  // The removed search was the active one, so the list empties and does not fall back to all
  // recordings.
  expect(screen.queryAllByRole('listitem', { name: 'recording results' })).toEqual([]);
});

// While monitoring, one block is not counted: 2 blocks read as "1 block", and a single one as "No
// data", whatever its signals. Without recorded signals the second part of the text is left out.
test.each([
  [1, false, 1, '1 block, 1 recorded signal'],
  [2, true, 2, '1 block, 2 recorded signals'],
  [1, true, 1, 'No data'],
  [3, false, 0, '3 blocks'],
])('%i blocks, monitoring %s, %i signals: %s', (blocks, isMonitoring, signals, text) => {
  const recording = new MockRecording();
  void recording.setSampling(isMonitoring);
  // Sampling alone would not be monitoring; the device's mode has to say so too.
  vi.spyOn(recording.deviceManager, 'recordMode', 'get').mockReturnValue(RecordMode.kMonitor);
  // Only the number of blocks matters here, so they can be empty objects.
  vi.spyOn(recording.dataset, 'blocks', 'get').mockReturnValue(Array(blocks).fill({}));
  vi.spyOn(recording.dataset.signals, 'recorded', 'get').mockReturnValue(Array(signals).fill({}));
  expect(describeData(recording, new SubjectSet({ recordingId: 'a' }))).toBe(text);
});
