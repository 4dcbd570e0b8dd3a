/*
 * Guards the stored format of regions: three version numbers, and the type id and schema keys of
 * each exported action. The exports of the three modules are merged into one object, the actions
 * are picked out by their _typeId_, and each becomes one line of an inline snapshot. A changed id,
 * export name or key therefore fails here before it can part the code from files already written.
 */
import { expect, test } from 'vitest';
import { DatasetRegionsVersions } from './dataset-regions';
import * as collectionActions from './dataset-regions-actions';
import * as prototypes from './prototype-region';
import * as editActions from './region-edit-actions';
import { RegionVersions } from './region-persist';

test('what stands in files is frozen', () => {
  // Raising one of these numbers must go together with a way to read records of the number before.
  expect([RegionVersions.Latest, DatasetRegionsVersions.Latest, prototypes.PrototypeRegionVersions.Latest]).toEqual([
    2, 2, 2,
  ]);
  // Exports without a _typeId_, such as helpers or enums, yield an empty array and vanish in the
  // flatMap.
  const actions = Object.entries({ ...collectionActions, ...editActions, ...prototypes }).flatMap(([name, value]) => {
    const { _typeId_: id, schema } = value as { _typeId_?: string; schema?: { shape: object } };
    // Keys are joined in the order of the schema, so reordering them fails too, as does adding
    // one.
    return id ? [`${name} ${id}: ${Object.keys(schema?.shape ?? {}).join(', ')}`] : [];
  });
  expect(actions).toMatchInlineSnapshot(`
    [
      "CreateRegionFromSelectionAction 2b2d1975-8288-4f9f-bd08-fd2f08c7f74d: regionId, selection, type, signalSet",
      "DeleteRegionAction 06941999-5163-4e14-9700-688b79a04af1: region",
      "AddRegionTagAction 422e6014-5f70-4a4b-93b6-84b7a0cf161e: tag, regionId, wasThere",
      "DeleteRegionTagAction 199ed96a-515d-4e8a-809a-54002d84ad33: deletedTag, regionId",
      "SetRegionLeftSecondsAction 37256ff2-1bd0-4bbe-b3d2-cbae2912580d: regionId, newBlockIndex, newSecondsFromStartOfBlock, originalBlockIndex, originalSecondsFromStartOfBlock",
      "SetRegionRightSecondsAction ec6d1c3c-6a0d-4734-ba07-c99399c60349: regionId, newBlockIndex, newSecondsFromStartOfBlock, originalBlockIndex, originalSecondsFromStartOfBlock",
      "SetRegionLeftTickPosAction 788cb000-9f4d-4dda-9719-600db36e9455: newPosition, originalPosition, regionId",
      "SetRegionRightTickPosAction 1f061bc1-9a7b-4029-9df5-c548fbb981d4: newPosition, originalPosition, regionId",
      "MoveRegionAction 5c6c6e73-a56b-489c-96b9-47a00c6f7009: newLeftPosition, originalLeftPosition, newRightPosition, originalRightPosition, regionId",
      "SetRegionTypeAction b14ad05a-dc8b-44b7-afb5-02e034650019: newTypeId, originalTypeId, newTypeName, originalTypeName, regionId",
      "UpdateRegionPrototypeNameAction b2aca5fe-3c1e-4513-9bcf-fd87ffb10dc9: typeId, originalName, newName",
      "UpdateRegionPrototypeColorAction 17492471-896d-40f0-a92a-4073c8f7590a: typeId, originalColorIndex, newColorIndex",
    ]
  `);
});
