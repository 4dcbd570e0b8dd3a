/*
 * Compares the names and ids that projects are stored with against snapshots written out here. The
 * kinds, schema fields and actions are gathered from the code itself, so a renamed field, a
 * changed id or another order of fields makes the test fail. A project stored earlier would still
 * hold the former names.
 */
import './region-generator-entry';
import { all } from 'libs/factory';
import { expect, test } from 'vitest';
import { kMetadataTests } from './conditions/annotation-conditions';
import { kSignalSelections } from './conditions/signal-selector';
import * as regionActions from './generated-region-actions';
import { IRegionGenerator, RegionGeneratorSchema } from './region-generator';
import * as listActions from './region-generator-actions';
import { RegionGeneratorList } from './region-generator-list';
import { kTimeUnits } from './region-time';

test('what stands in projects is frozen', () => {
  // Each runtime export of the two modules is taken for an action; a helper without a schema among
  // them would make this throw. The exports of a module come in alphabetical order, so moving an
  // action within its file changes nothing.
  const actions = Object.entries({ ...listActions, ...regionActions }).map(
    ([name, { _typeId_: id, schema }]) => `${name} ${id}: ${Object.keys(schema.shape).join(', ')}`,
  );
  // Finds the kinds that are registered by now, with the field names taken from their default
  // data.
  const kinds = all(IRegionGenerator).map(({ key, default: data }) => `${key}: ${Object.keys(data).join(', ')}`);
  const generator = Object.keys(RegionGeneratorSchema.shape).join(', ');
  expect([RegionGeneratorList.uuid, generator, ...kinds, ...actions]).toMatchInlineSnapshot(`
    [
      "ccfe6e12-321d-4939-b1e5-8ec1df4e1e98",
      "name, enabled, type, generatorType, generatorData, bounds, signals, recordings, exclusions",
      "time: offset, length, period",
      "annotation: conditions, duration, offset, signals",
      "CreateRegionGeneratorAction cb990e87-5490-4cf9-969e-b8e6b555c35a: generator",
      "DeleteRegionGeneratorAction 12d00d1b-5de3-46e6-a30e-3931b35f61d8: generator, index",
      "EditRegionGeneratorAction 06c2bef4-08ec-41d7-bc62-ff5d98b904a0: generator, oldGenerator, index",
      "EnableRegionGeneratorAction 867491f1-e1c9-4d3f-81a5-4239471df13f: generatorName, enable",
      "DeleteGeneratedRegionAction 83c22476-b090-4e19-aadb-c11bf8c4d72c: index, regionId, generatorName",
      "ModifyGeneratedRegionAction ba7a9921-97ac-4dc4-834e-30403bea3fd3: index, regionId, generatorName, newRegionId",
    ]
  `);
  expect([kTimeUnits, kSignalSelections, kMetadataTests]).toMatchInlineSnapshot(`
    [
      [
        "ms",
        "s",
        "min",
        "h",
      ],
      [
        "annotation signals",
        "generator signals",
      ],
      [
        "matches",
        "contains",
        "excludes",
        "equals",
        "is less than",
        "is greater than",
      ],
    ]
  `);
});
