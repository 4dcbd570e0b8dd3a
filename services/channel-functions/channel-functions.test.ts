/*
 * Checks how a calculation function of a plug-in is validated and completed, and how the
 * developers' menu acts on the stored preferences. Plug-in functions are made through the general
 * plug-in factory, which knows their type because importing the service registers it. The menu is
 * checked against the preferences store itself, so both the stored value and the tick have to
 * agree.
 */
import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';
import type { VarnPluginCalculationFunction } from 'libs/signal-calculation-plugins/calculation-function-plugin';
import { instantiatePluginFeature } from 'libs/varn-plugins/plugin-feature-factory';
import { makePluginDescriptor } from 'libs/varn-plugins/plugins-util';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { expect, test } from 'vitest';
import { ServiceImpl } from './channel-functions-service';

const plugin = makePluginDescriptor('/plugins/Mine.js');
const type = 'Channel Calculation Function';
/**
 * The given feature is spread last, so a case can replace the name 'Mine', even by an empty one.
 */
const make = (feature: object) =>
  instantiatePluginFeature(plugin, { name: 'Mine', type, ...feature }) as VarnPluginCalculationFunction;
/**
 * Gain has a default and Source has none, which decides what is filled in when arguments are left
 * out.
 */
const inputs = [
  { name: 'Source', type: 'source' },
  { name: 'Gain', type: 'number', default: 2 },
];

test('a calculation of a plug-in says what is wrong with it', () => {
  const apply = () => ({});
  const prefix = "Calculation function: 'Mine'";
  const cases: [object, string][] = [
    [{ name: '' }, "Function plugin is missing required 'name' member."],
    [{ apply }, `${prefix} is missing required inputs member.`],
    [{ apply, inputs: 5 }, `${prefix} has wrong type for inputs member.`],
    [{ apply, inputs: [{ type: 'source' }, { name: 'a', type: 'Number' }] }, "'name' is empty or missing."],
    [{ apply, inputs: [{ name: 'a' }] }, "'type' is empty or missing."],
    [{ apply, inputs: [inputs[0], { name: 'a', type: 'Number' }] }, "'Number' but it must be one of 'source'"],
    [{ inputs }, `${prefix} is missing required apply() member.`],
    [{ inputs, apply: 'text' }, `${prefix} has incorrect signature for apply() function. Received: text`],
    [{ inputs, apply, name: 'Heart rate' }, "'Heart rate' has a name that calculations cannot call."],
  ];
  // A string given to toThrow needs to be just a part of the message, so some cases name no more
  // than the telling piece.
  for (const [feature, message] of cases) expect(() => make(feature)).toThrow(message);
  // An empty list of inputs is valid, unlike a missing one.
  expect(make({ inputs: [], apply }).inputs).toEqual([]);
});

test('what a plug-in leaves out is found', () => {
  // The shape of a failed call. Its keys must not be taken for outputs, so the function's own name
  // serves as the one output, as for an empty result.
  const failure = { descriptor: plugin, type: 'error calling function', message: 'no', stackDetails: '' };
  const outputsOf = (result: unknown) => make({ inputs, apply: () => result }).outputs;
  expect(outputsOf({ Mean: {}, Max: {} })).toEqual([{ name: 'Mean' }, { name: 'Max' }]);
  expect([outputsOf({}), outputsOf(failure)]).toEqual([[{ name: 'Mine' }], [{ name: 'Mine' }]]);

  const { categories, description, displayName, ...echo } = make({ inputs, apply: (params: unknown) => params });
  expect([categories, description, displayName]).toEqual([['Custom'], '', 'Mine']);
  // The plug-in's raw function gets its arguments unchanged, so no default is filled in here.
  expect(echo.feature.apply([1], {})).toEqual([1]);
  // Through the wrapper, [1] becomes [1, 2] by Gain's default, while [null, 5, 6] loses the 6, for
  // which there is no input, and keeps its null.
  const called = make({ inputs, apply: (params: unknown) => params });
  expect([called.apply([1], {}), called.apply([null, 5, 6], {})]).toEqual([
    [1, 2],
    [null, 5],
  ]);
});

test('developers choose whether calculations are computed', () => {
  const service = new ServiceImpl('test');
  // Leads through the developers' group and 'Calculations' to the second checkbox, the one for
  // committing. The menu is fetched each time, since a tick is fixed when the menu is built.
  const item = () => service.getMenu({} as FullProject)[0]?.submenu?.[0]?.submenu?.[1];
  expect([service.getMenu(), item()?.checked]).toEqual([[], true]);
  item()?.click?.();
  const stored = getUserPreferencesStore().getUserPreference('suppress-apply-calculations-to-zorbel');
  expect([stored, item()?.checked]).toEqual([true, false]);
});
