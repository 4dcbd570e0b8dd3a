/*
 * Compares the type ids and field names of the region actions, and one version number, with values
 * written out here. Stored projects refer to these, so a failure means that a change would part
 * the code from projects already saved.
 */
import { expect, test } from 'vitest';
import * as typesActions from './prototype-regions-actions';
import * as searchActions from './region-search-actions';
import { RegionsProjectModelVersions } from './regions-project-model';

test('what stands in projects is frozen', () => {
  expect(RegionsProjectModelVersions.RemoveObjectOrRef).toBe(2);
  // Takes every export of both modules, so a newly added action changes the snapshot too.
  const actions = Object.entries({ ...typesActions, ...searchActions }).map(
    ([name, { _typeId_: id, schema }]) => `${name} ${id}: ${Object.keys(schema.shape).join(', ')}`,
  );
  expect(actions).toMatchInlineSnapshot(`
    [
      "CreateRegionPrototypeAction c98402aa-006f-48e1-8de9-04cea1cb46bb: newTypeId, typeName",
      "MergeRegionPrototypesAction 0119922e-8ac7-4c56-a4dc-171266a48498: merged, place, intoId",
      "DeleteRegionPrototypeAction cce5257d-7f0d-4bff-b3cc-bc0e058ffc59: deletedPrototype, affectedRegionIds, affectedRecordingIds, affectedTypeIds",
      "AddSearchTagInRegionsViewAction 4985abac-2e74-45a7-a892-df4ca9e743ef: tag",
      "RemoveSearchTagInRegionsViewAction 97973f96-b48e-4149-8952-6e58ae4ed6bc: tag",
    ]
  `);
});
