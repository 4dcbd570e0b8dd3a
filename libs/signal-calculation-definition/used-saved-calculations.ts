/** The saved calculations of a project, and which of them calculations use. The library of the project gives the way here. */
import { belongsToCalculation } from 'libs/signal-calculation-functions/calculation-function';
import { createCalculationFunctionsOperation } from 'libs/signal-calculation-functions/operation-proxy';
import { getErrorObject } from 'libs/varn-errors/handle-error';
import type { CalculationDefinition } from './calculation-definition';

export interface SavedCalculation {
  readonly name: string;
  readonly description: string;
  readonly functionJs: string;
}

export interface SavedCalculations {
  find(name: string): SavedCalculation | undefined;
  /** Fails for a name that there is. */
  add(name: string, description: string, functionJs: string): void;
}

let findSavedCalculations: () => SavedCalculations | undefined = () => undefined;

/** The returned function restores the way before. */
export function setSavedCalculationsLookup(find: () => SavedCalculations | undefined): () => void {
  const before = findSavedCalculations;
  findSavedCalculations = find;
  return () => {
    findSavedCalculations = before;
  };
}

/** Those of the open project. */
export const getSavedCalculations = (): SavedCalculations | undefined => findSavedCalculations();

/** Where the boxes of its diagram stand makes no other calculation. */
export const computesTheSame = (a: SavedCalculation, b: SavedCalculation): boolean =>
  a.functionJs === b.functionJs || withoutLayout(a.functionJs) === withoutLayout(b.functionJs);

const withoutLayout = (text: string): string =>
  text.replace(/, graphPos: \{[^{}]*\}/g, '').replace(/^[^\S\n]*\S+\.___metadata___ = \{[^{}]*\}\n?/gm, '');

/** By name, also those that a saved calculation uses itself. None for a definition that cannot be run. */
export function findNamesOfUsedCustomFunctions(definition: CalculationDefinition): string[] {
  const names = new Set<string>();
  const operation = createCalculationFunctionsOperation(
    { type: 'detect used custom calculations', callback: ({ name }) => names.add(name) },
    definition.functions,
  );
  try {
    const { func } = definition.toFunction('Custom');
    func.apply(
      func.inputs.map((_input, i) => ({ ___node___: { node: definition.inputNodes[i], index: 0, ownIndex: 0 } })),
      operation,
    );
  } catch (error) {
    console.warn(`The functions of a calculation are not known: ${getErrorObject(error).message}`);
  }
  return [...names];
}

/** Of the versions with which the definition was made, those that it still uses, itself or through each other. */
export function findUsedVersions(definition: CalculationDefinition, names?: readonly string[]): SavedCalculation[] {
  const { functionJs = '', madeWith } = definition;
  if (madeWith.length === 0) return [];
  const known = names ?? findNamesOfUsedCustomFunctions(definition);
  const used = new Set(madeWith.filter(({ name }) => known.includes(name) || calls(functionJs, name)));
  // The loop also reaches what it adds.
  for (const user of used) for (const saved of madeWith) if (calls(user.functionJs, saved.name)) used.add(saved);
  return madeWith.filter(saved => used.has(saved));
}

const calls = (text: string, name: string): boolean => text.includes(`Calculations.${name}(`);

/** Versions with which the definition was made, where others have their names here. */
export function findOwnVersions(definition: CalculationDefinition): SavedCalculation[] {
  const others = definition.madeWith.filter(saved => isOther(saved, definition));
  return others.length > 0 ? findUsedVersions(definition).filter(saved => others.includes(saved)) : [];
}

function isOther(saved: SavedCalculation, { functions }: CalculationDefinition): boolean {
  const project = getSavedCalculations();
  const known = project?.find(saved.name);
  if (known) return !computesTheSame(known, saved);
  // That of a plug-in would be called in its place.
  const called = functions.all.get(saved.name);
  return project !== undefined && called !== undefined && !belongsToCalculation(called);
}

/** Notes what the definition uses now. Where the project has another version than it was made with, it keeps its own. */
export function noteUsedVersions(definition: CalculationDefinition): void {
  const names = findNamesOfUsedCustomFunctions(definition);
  const known = findUsedVersions(definition, names);
  const added = names.filter(name => !known.some(saved => saved.name === name));
  definition.madeWith = [...known, ...added.flatMap(name => getSavedCalculations()?.find(name) ?? [])];
}
