/** Names, choices and texts that the stimulator's models and views share, and how its output ranges compare. */

import { StimulatorStartMode } from 'engine/protocol/enums';
import type { OutputRange } from 'engine/protocol/types';
import { localise } from 'libs/localisation/localise';
import type { IdOf } from 'libs/utility/id-of';
import { kStimulatorViewId } from 'libs/varn-project/known-models';
import { AddAnnotationsType } from '../stimulator-enums';
import type { StimulatorProjectModel } from '../stimulator-project-model';

export { StimulatorStartMode } from 'engine/protocol/enums';

/** Stored: the name of the view, its service, its project model and its place in the layout. */
export const kStimulatorViewIdentifier = kStimulatorViewId as IdOf<StimulatorProjectModel>;
export const kStimulatorViewKey = 'StimulatorViewProperties';

export const kStartModes: Readonly<Record<StimulatorStartMode, string>> = {
  [StimulatorStartMode.WhenSamplingStarts]: localise(
    'stimulator-view.start-mode.when-sampling-starts',
    'When sampling starts',
  ),
  [StimulatorStartMode.Manually]: localise('stimulator-view.start-mode.manually', 'Manually'),
};

export const kAddAnnotationsText: Readonly<Record<AddAnnotationsType, string>> = {
  [AddAnnotationsType.Off]: localise('stimulator-view.add-annotations.off', 'Off'),
  [AddAnnotationsType.WithEachStimulus]: localise(
    'stimulator-view.add-annotations.with-each-stimulus',
    'With each stimulus (up to 20/s)',
  ),
  [AddAnnotationsType.OnlyFirstStimulus]: localise(
    'stimulator-view.add-annotations.only-first-stimulus',
    'Only first stimulus',
  ),
};

/** Why undo and redo have to wait. */
export const kDisabledWhileSampling = localise(
  'stimulator-view.disabled-while-sampling',
  'Action is disabled while sampling',
);

export const kDefaultStageName = localise('protocol-stage.default-name', 'Stage');
/** Stands for repeats without end, in fields and in the waveforms: a stored number has to be finite. */
export const kRepeatInfiniteValue = 1e9;

// Names

export type ProtocolNameError = 'emptyProtocolName' | 'protocolAlreadyExists';
export type StageNameError = 'emptyStageName' | 'stageAlreadyExists';
export type VariableNameError = 'emptyVariableName' | 'variableAlreadyExists';
export type NameCheck<Failure extends string> = { success: true } | { success: false; error: Failure };

export const localisedProtocolNameErrorMessages: Readonly<Record<ProtocolNameError, string>> = {
  emptyProtocolName: localise('stimulator-view.name-errors.empty-protocol-name', 'Enter a protocol name.'),
  protocolAlreadyExists: localise(
    'stimulator-view.name-errors.protocol-already-exists',
    'There is already a protocol with this name.',
  ),
};
export const localisedStageErrorMessages: Readonly<Record<StageNameError, string>> = {
  emptyStageName: localise('stimulator-view.name-errors.empty-stage-name', 'Enter a stage name.'),
  stageAlreadyExists: localise(
    'stimulator-view.name-errors.stage-already-exists',
    'There is already a stage with this name.',
  ),
};
export const localisedVariableNameErrorMessages: Readonly<Record<VariableNameError, string>> = {
  emptyVariableName: localise('stimulator-view.name-errors.empty-variable-name', 'Enter a variable name.'),
  variableAlreadyExists: localise(
    'stimulator-view.name-errors.variable-already-exists',
    'There is already a variable with this name.',
  ),
};

export const namesAreEqual = (a: string, b: string): boolean => a.toLowerCase() === b.toLowerCase();
export const areStageNamesEqual = namesAreEqual;

/** The name must be trimmed. */
export function checkName<Failure extends string>(
  name: string,
  taken: readonly string[],
  errors: { empty: Failure; taken: Failure },
): NameCheck<Failure> {
  if (!name) return { success: false, error: errors.empty };
  if (taken.some(other => namesAreEqual(other, name))) return { success: false, error: errors.taken };
  return { success: true };
}

/**
 * The name after a change; the old one when the new one is refused, with a warning. The check counts the object's own name
 * among those that are taken, so that a change of capitals alone comes as a refusal.
 */
export function renamed<Failure extends string>(
  current: string,
  wanted: string,
  validate: (name: string) => NameCheck<Failure>,
  kind: string,
): string {
  const name = wanted.trim();
  const check = validate(name);
  if (check.success || (name && namesAreEqual(name, current))) return name;
  console.warn(`Failed to rename ${kind} with error: ${check.error}.`);
  return current;
}

// Ranges

type MaybeRange = OutputRange | undefined;

export const rangeIncludesSecondary = (range: OutputRange): boolean => range.secondaryMax !== undefined;

export function secondaryRangesAreEqual(a: MaybeRange, b: MaybeRange): boolean {
  if (!a || !b) return false;
  if (!rangeIncludesSecondary(a) || !rangeIncludesSecondary(b)) {
    return rangeIncludesSecondary(a) === rangeIncludesSecondary(b);
  }
  return (
    a.secondaryMax === b.secondaryMax &&
    a.secondaryMin === b.secondaryMin &&
    a.secondaryResolution === b.secondaryResolution &&
    a.secondarySuggestedPrefix === b.secondarySuggestedPrefix &&
    a.secondaryUnits === b.secondaryUnits
  );
}

/** 1 V and 1 A are different. */
export const primaryRangesMaxAreEqual = (a: MaybeRange, b: MaybeRange): boolean =>
  a !== undefined && b !== undefined && a.max === b.max && a.units === b.units;

export const rangesAreEqual = (a: MaybeRange, b: MaybeRange): boolean =>
  primaryRangesMaxAreEqual(a, b) && a?.min === b?.min && secondaryRangesAreEqual(a, b);
