/*
 * Pins the literal strings and version numbers that end up in stored calculations, so that
 * renaming a constant or renumbering an enum fails here instead of going unnoticed until an older
 * recording is read.
 */
import { CalculationDefinitionVersions } from 'libs/signal-calculation-definition/calculation-definition-persist';
import {
  Customizable,
  CustomizableVersions,
} from 'libs/signal-calculation-definition/extensions/calculation-definition-customize';
import { CustomCalculationFunctionVersions } from 'libs/signal-calculation-definition/extensions/custom-calculation-function';
import { GraphNodeTypes } from 'libs/signal-calculation-graph/calculation-graph-types';
import { expect, test } from 'vitest';
import { SignalCalculationsVersions, SignalCalculationVersions } from './signal-calculation-persist';
import { kSignalCalculationIdPrefix } from './signal-calculations';

test('what recordings hold of calculations never changes its name or number', () => {
  // `Number` and `String` get other names here because they would otherwise shadow the globals.
  const { Source, Number: number, String: text } = GraphNodeTypes;
  // The prefix is part of each generated id, as in `calculation-1`.
  expect([kSignalCalculationIdPrefix, new Customizable()._typeId_, Source, number, text]).toEqual([
    'calculation',
    'Customizable',
    'source',
    'number',
    'string',
  ]);
  // Compared by position, so a new entry needs its number at the same place below. Raising a
  // `Latest` fails here until the expected number is raised too.
  expect([
    SignalCalculationsVersions.UseReadWrite,
    SignalCalculationVersions.Latest,
    CalculationDefinitionVersions.UseReadWrite,
    CalculationDefinitionVersions.PresentHeights,
    CustomizableVersions.Latest,
    CustomCalculationFunctionVersions.Latest,
  ]).toEqual([1, 2, 2, 3, 1, 2]);
});
