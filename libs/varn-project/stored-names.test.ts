import 'libs/varn-groups/groups';
import './project-impl';
import './project-storage';
import { theObjectFactory } from 'libs/persistence/object-factory';
import * as groupActions from 'libs/varn-groups/group-actions';
import { expect, test } from 'vitest';
import * as copiedRecordingActions from './actions/copied-recording-actions';
import { CreateRecordingDefaultSettingsAction } from './actions/create-recording-default-settings-action';
import { DeleteRecordingAction } from './actions/delete-recording-action';
import { ImportFileAction } from './actions/import-file-action';
import { SetRecordingIdAction } from './actions/set-recording-id-action';
import { SetViewVisibleAction } from './actions/set-view-visible-action';
import * as streamNames from './stream-names';

// Files hold all of these: a name or number that changes here makes old projects unreadable.
test('what stands in stored projects stays', () => {
  const actions = {
    ...groupActions,
    ...copiedRecordingActions,
    CreateRecordingDefaultSettingsAction,
    DeleteRecordingAction,
    ImportFileAction,
    SetRecordingIdAction,
    SetViewVisibleAction,
  };
  const actionIds = Object.entries(actions).flatMap(([name, action]) =>
    '_typeId_' in action ? `${name} ${action._typeId_}` : [],
  );
  expect(actionIds.sort()).toMatchInlineSnapshot(`
    [
      "AddSubjectToGroupAction 26d0b05b-c8a3-4fb7-9c94-8ff5531f76eb",
      "CreateRecordingAction c22e9448-8f55-4451-b431-f40b70303674",
      "CreateRecordingDefaultSettingsAction 5f850388-77cc-4496-a59a-6da82f9d20ac",
      "DeleteGroupAction ffdb51e6-277e-4b44-88f2-5f50040408f8",
      "DeleteRecordingAction 412872e1-7884-4673-98d7-3f1878f2f126",
      "ImportFileAction d705ada5-f4c5-46cf-a7ee-69d057855bc3",
      "ImportRecordingSettingsAction 34ac4495-e245-438c-8bad-391070e7751e",
      "RemoveAllSubjectsFromGroupAction fca361ff-d16a-4e5c-84fa-19a07fdb5683",
      "RemoveSubjectFromGroupAction ccc5eef2-3cbd-45a4-b455-bc3b2efb0e65",
      "SetRecordingIdAction 6b414102-61ae-4ba3-ab35-cbf9b2788a18",
      "SetViewVisibleAction 1ccc4ad4-9edb-4ace-939b-297941861367",
    ]
  `);
  expect(Object.values(streamNames)).toMatchInlineSnapshot(`
    [
      "snapshot",
      "audit-history",
      "legacy-history",
      "incremental",
      "unread-actions",
      "snapshot-position",
      "departed",
      "told",
      "places",
      "wished-names",
    ]
  `);
  const own =
    /^(AuditHistory|FluidStack|(Horizontal|Vertical)Stack|LayoutLeaf|ProjectLayout|Search(es|Impl)|Splitter|StackedPanels|UserAction-)/;
  const classes = [...theObjectFactory.clazzes].flatMap(([id, versions]) =>
    own.test(id) ? `${id} ${Object.keys(versions)}` : [],
  );
  expect(classes.sort()).toMatchInlineSnapshot(`
    [
      "AuditHistory 1",
      "AuditHistoryAction 1",
      "FluidStack 1",
      "HorizontalStack 1",
      "LayoutLeafPanel 1",
      "ProjectLayout 1,2,3",
      "SearchImpl 1",
      "SearchesModel 1",
      "StackedPanels 1",
      "UserAction-AddRecordingToProjectAction 1",
      "UserAction-CreateGroupAction 1",
      "UserAction-DeleteSearchAction 1",
      "UserAction-SaveSearchAction 1",
      "UserAction-SetGroupCommentsAction 1",
      "UserAction-SetGroupNameAction 1",
      "UserAction-SetTimeDisplayModeAction 1",
      "VerticalStack 1",
    ]
  `);
});
