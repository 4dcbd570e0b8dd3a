import type { ChannelIdRecord } from 'engine/protocol/types';
import {
  generateUniqueName,
  kAppendNumberPolicy,
  kAppendParenthesesPolicy,
  type NamingPolicy,
} from 'libs/chart-dataset/generate-unique-name';
import { SignalId } from 'libs/chart-dataset/signal-id';
import { type CalculationOutput, isObject, kResult } from 'libs/signal-calculation-functions/function-results';
import { Result } from 'libs/utility/result';

/** What is kept of an output's signal from one check of its calculation to the next. */
export interface OutputSignalMetadata {
  /** Of the signal; the only link to it. */
  typescriptId: string;
  /** As the engine suggested it; absent where a name was read or brought back, until it has. */
  defaultCalcName?: string;
  /** As the definition asked for it. */
  requestedName?: string;
  /** As the engine has made them unique. */
  uniqueCalcName?: string;
  uniqueUserName?: string;
}

/** Without an id, the signal is still to be made. */
export interface ExistingOutput extends Omit<OutputSignalMetadata, 'typescriptId'> {
  id?: SignalId;
  /** Of the engine's channel, where that is there before the signal. */
  zorbelId?: string;
}

export interface UsedOutput {
  signalStatus: 'existing' | 'new';
  id: SignalId;
  calcName: string;
  defaultCalcName: string | undefined;
  requestedName: string | undefined;
}

interface Settings {
  /** By output name, as all maps here. */
  existing: ReadonlyMap<string, ExistingOutput>;
  calculationId: string;
  usedCalcNames(except: SignalId | undefined): readonly string[];
  requestedNames(): ReadonlyMap<string, string>;
  onOutputUsed(outputName: string, output: UsedOutput): void;
  onOutputNoLongerUsed(outputName: string, output: ExistingOutput): void;
}

/**
 * Says which signals the outputs of a calculation need, and answers what the engine is to be asked for. Names stay as they
 * are as long as nobody asks for others, whatever becomes free meanwhile.
 */
export class CalcOutputsParser {
  private readonly settings: Settings = {
    existing: new Map(),
    calculationId: 'calc',
    usedCalcNames: () => [],
    requestedNames: () => new Map(),
    onOutputUsed: () => {},
    onOutputNoLongerUsed: () => {},
  };

  useExisting = this.setter('existing');
  calculationId = this.setter('calculationId');
  usedCalcNames = this.setter('usedCalcNames');
  requestedNames = this.setter('requestedNames');
  onOutputUsed = this.setter('onOutputUsed');
  onOutputNoLongerUsed = this.setter('onOutputNoLongerUsed');

  private setter<Name extends keyof Settings>(name: Name): (value: Settings[Name]) => this {
    return value => {
      this.settings[name] = value;
      return this;
    };
  }

  parse(outputs: readonly CalculationOutput[]): Result<Map<string, ChannelIdRecord>> {
    const { settings } = this;
    const { existing, calculationId, usedCalcNames } = settings;
    for (const [name, output] of [...existing]) {
      if (!outputs.some(output => output.name === name)) settings.onOutputNoLongerUsed(name, output);
    }
    if (outputs.length === 0) return Result.error('Expected one or more calculation outputs. None were given.');

    const requestedNames = settings.requestedNames();
    const records = new Map<string, ChannelIdRecord>();
    for (const { name, value } of outputs) {
      const defaultCalcName = defaultNameOf(value);
      if (!name || !defaultCalcName) {
        return Result.error(`Empty output name or value encountered: ${name || 'an output without a name'}`);
      }
      const known = existing.get(name);
      const isDefaultSame = (known?.defaultCalcName ?? defaultCalcName) === defaultCalcName;
      const calcName =
        (isDefaultSame && known?.uniqueCalcName) ||
        generateUniqueName(defaultCalcName, usedCalcNames(known?.id), policyFor(defaultCalcName));
      const requestedName = requestedNames.get(name);
      const userName = (known?.requestedName === requestedName && known?.uniqueUserName) || requestedName;
      settings.onOutputUsed(name, {
        signalStatus: known?.id ? 'existing' : 'new',
        id: known?.id ?? SignalId.fromNewCalcOutput(name, calculationId, calcName),
        calcName,
        defaultCalcName,
        requestedName,
      });
      records.set(name, {
        id: known?.id?.zorbelId ?? known?.zorbelId ?? '',
        _calcName: calcName,
        _userName: userName ?? '',
      });
    }
    return Result.ok(records);
  }
}

/**
 * "ECG", "ECG1"; but the number in "ECG × 2" is a value, one in "Input 2" the input's own, and "CO" is another gas than "CO2".
 * One right behind "2 × (ECG + Pulse)" would look like a value, too.
 */
const policyFor = (name: string): NamingPolicy =>
  /[\d)]$/.test(name) ? kAppendParenthesesPolicy : kAppendNumberPolicy;

/** A function's result, or a signal that goes straight through. */
function defaultNameOf(value: unknown): string | undefined {
  if (!isObject(value)) return undefined;
  const { [kResult]: result, defaultOutputName } = value as {
    [kResult]?: { defaultOutputName?: string };
    defaultOutputName?: string;
  };
  return result?.defaultOutputName ?? defaultOutputName;
}
