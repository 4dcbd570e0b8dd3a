/*
 * Checks stored action records by their descriptions, their loading, their do and undo steps and
 * their matching. Most tests build a record directly and assign just the members that matter to
 * the case; one loads a nested history through varnDeserialize. The setup puts a node host on a
 * temporary folder and supplies simple current models, and it has to run before records that rely
 * on them.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { varnDeserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { setHost } from 'shell/host/current-host';
import { createNodeHost } from 'shell/host/node-host';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { supplyCurrentModels } from './current-models';
import { LegacySerialiserUserAction, markToDiscardOnDeserializeError } from './format/actions/action-bases';
import * as annotations from './format/actions/annotation-records';
import * as channels from './format/actions/channel-records';
import * as devices from './format/actions/device-records';
import { LegacySerialiserUndoMetaAction } from './format/actions/meta-action';
import * as regions from './format/actions/region-records';
import * as table from './format/actions/table-records';
import { LegacySerialiserProjectHistory } from './format/legacy-undo-history';
import './register';

const userFolder = mkdtempSync(join(tmpdir(), 'legacy-serialiser-test-'));
// rmSync refuses a directory unless recursive is set.
afterAll(() => rmSync(userFolder, { recursive: true }));
beforeAll(() => {
  setHost(createNodeHost({ folder: userFolder }));
  supplyCurrentModels({
    deviceIdsAreEqual: (a, b) => a === b,
    // A pixel becomes the same offset in the block with index 1. The scrolling case expects 15
    // seconds in block 2, which fits the width of 100 plus the 5 of its member to: 105 / 7 = 15.
    getBlocksView: () => ({ width: 100, virtualPixToTickPos: pixel => ({ blockIndex: 1, offsetInBlock: pixel }) }),
  });
});

/**
 * The ids run from 0 to 10 and positions are told from one, so id 2 is at position 3 and id 10 at
 * position 11.
 */
const deviceManager = { deviceProxies: Array.from({ length: 11 }, (_, id) => ({ id })) };
const annotation = {
  dataset: { id: 'd' },
  // The divisor makes rounding visible: offset 10.5 is expected to give 1.57143, which is 11 / 7,
  // while 10.5 / 7 would be 1.5.
  convertPositionToSeconds: (_block: number, offset: number) => offset / 7,
};
/**
 * Makes exactly one channel, so index 0 finds a channel, empty if no signals are given, and index
 * 1 finds none.
 */
const lanes = (signals: object[]) => ({ channels: { collection: { items: [{ signals }] } } });

// Each row has a record class, the members to set, and the expected short and long descriptions.
// Block indexes count from zero and the texts from one, so blockIndex 2 reads as block 3.
test.each([
  [annotations.SetAnnotationNameAction, { name: 'b' }, 'Set annotation name', 'from untitled to b'],
  [annotations.AddAnnotationTagAction, { tag: 't' }, 'Add annotation tag to untitled', 't'],
  [
    annotations.SetAnnotationTickPosAction,
    { actionSubject: annotation, position: { blockIndex: 2, offsetInBlock: 10.5 } },
    'Adjust annotation position',
    '1.57143 seconds into block 3',
  ],
  [
    annotations.DragScrollAnnotationAction,
    { actionSubject: annotation, autoScroll: 'right', to: 5 },
    'Adjust annotation position while scrolling',
    '15 seconds into block 2',
  ],
  [
    channels.ToggleMaximizeChannelHeightAction,
    { actionSubject: lanes([]), channelIndex: 0 },
    'Maximize channel height',
    '(empty channel)',
  ],
  [
    channels.ToggleMaximizeChannelHeightAction,
    { actionSubject: lanes([]), channelIndex: 1 },
    'Maximize channel height',
    '',
  ],
  [channels.SwitchToSubjectAction, {}, 'Select subject', ''],
  [
    devices.SetDeviceEnabledAction,
    { actionSubject: deviceManager, deviceId: 2, recordingName: 'Rat 1' },
    'Disable device',
    "At position 3 in 'Rat 1'",
  ],
  [
    devices.SetPhysicalDeviceAction,
    { actionSubject: deviceManager, deviceId: 10, newHardware: { modelName: 'M' }, recordingName: 'R' },
    'Set hardware for device',
    "Device at position 11 to M for 'R'",
  ],
  [devices.UpdateDeviceSettingAction, { settingName: 's', newDisplay: 'n', channelName: 'c' }, 'Set s', 'on c'],
  [regions.SaveSearchAction, { tags: [{ name: 'a' }, { name: 'b' }] }, 'Save search', "With tags: 'a','b'"],
  [
    regions.SetLeftTickPosAction,
    { position: { blockIndex: 1, offsetInBlock: 500 } },
    'Adjust region start position',
    'in block 2',
  ],
  [regions.LegacySetTimeDisplayModeAction, { timeMode: 99 }, 'Set time display mode', 'to From Start of File'],
  [table.SetAllTableGroupsEnabledAction, { enabled: true }, 'Show all table groups', undefined],
])('%o describes itself', (Record, members, short, long) => {
  // Members not named in a row keep the defaults of the class, which is how 'untitled' gets into
  // the first text.
  const record = Object.assign(new Record(), members);
  expect([record.shortDescription, record.longDescription]).toEqual([short, long]);
});

test('a history is read with its groups; a record that was hidden or cannot be read to its end stays', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  // objIdx is numbered by hand and has to be unique in the document: 0 is the history, 8 the
  // descriptor in the last action.
  const action = (objIdx: number, _typeId_: string, members = {}) => ({ objIdx, _typeId_, version: 1, ...members });
  const inner = [
    action(4, 'SetAnnotationNameAction', { isDone: true, originalName: 'a', name: 'b', actionType: 7 }),
    action(5, 'SetActionLockedAction'),
    action(6, 'SetAnnotationSignalsActions'),
    action(7, 'AddSubjectToGroupAction', {
      subject: { subject: { objIdx: 8, _typeId_: 'SubjectDescriptor', version: 2 } },
    }),
  ];
  const history = varnDeserialize(
    LegacySerialiserProjectHistory,
    action(0, 'ProjectHistory', {
      projectId: 'p',
      mainContainer: action(1, 'ContainerAction', {
        actions: [action(2, 'DoHistoryToAction', { container: action(3, 'ContainerAction', { actions: inner }) })],
      }),
    }),
    { persistenceContext: new PersistenceContextImpl() },
  );
  // The gap skips SetAnnotationSignalsActions. That the record after it is still found in fourth
  // place shows that none was dropped.
  const [named, locked, , added] = history.actions[0]?.container?.actions ?? [];
  expect(named).toMatchObject({ isDone: true, hidden: false, actionType: 7, longDescription: 'from a to b' });
  expect(locked).toMatchObject({ hidden: true, shortDescription: '' });
  // Stored as version 1 with the descriptor one level deeper, under subject.subject; after
  // loading, the descriptor is the subject itself.
  expect(added).toMatchObject({ version: 2, subject: { displayName: 'No subject' } });
});

test('records are never run, but for the table steps that still work', () => {
  expect(() => new annotations.SetColorAction().doFunc()).toThrow('not implemented');
  // toThrow looks for the text within the message and heeds case, so the two messages are told
  // apart.
  expect(() => new channels.ZoomOutAction().undoFunc()).toThrow(' Not implemented');

  const state = new Map([
    ['a', true],
    ['b', false],
  ]);
  const groups = {
    // Built anew on each read, so a list taken before a step keeps the old values when the map
    // changes.
    get enabledGroups() {
      return [...state].map(([groupName, enabled]) => ({ groupName, enabled }));
    },
    setGroupEnabled: (name: string, enabled: boolean) => state.set(name, enabled),
    setAllGroupsEnabled: (enabled: boolean) => {
      for (const name of state.keys()) state.set(name, enabled);
    },
  };
  const action = new table.SetAllTableGroupsEnabledAction(groups as never, true);
  action.doFunc();
  expect([...state.values()]).toEqual([true, true]);
  action.undoFunc();
  // Undo restores the state of each group: b goes back to false while a stays true. Merely
  // disabling all of them would give false twice.
  expect([...state.values()]).toEqual([true, false]);
});

test('undo records match by action, whatever the recording is called now', () => {
  // The record's own date is the same throughout; what varies is the recording id and the date of
  // its subject.
  const make = (recordingId: string, date = 'then') => {
    const record = Object.assign(new LegacySerialiserUndoMetaAction(), { date: 'now' });
    Object.assign(record.actionSubject, { _typeId_: 'A', date, recordingId });
    return record;
  };
  expect(make('r1').isAMatch(make('r2'))).toBe(true);
  // Another subject date, no record at all and an object without a subject must each give false,
  // not throw.
  expect([make('r1', 'later'), undefined, {}].map(other => make('r1').isAMatch(other))).toEqual([false, false, false]);
});

test('a marked record can do without the objects that it refers to', () => {
  // The decorator is applied by hand, and the class it returns is the one to test.
  const Marked = markToDiscardOnDeserializeError()(LegacySerialiserUserAction);
  const record = new Marked();
  expect(record.onUnresolvedExternalReferencesFound()).toBe('ignore');
  expect(record.canBeDiscarded).toBe(true);
});
