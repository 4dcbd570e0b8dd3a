import type { ProtocolVariables } from './protocol-variables';
import {
  type ParameterLinks,
  type StoreAllOperation,
  type StoredWaveformParameter,
  WaveformParameter,
} from './waveform-parameter';

/**
 * The stored values of a waveform whose plug-in is not there, or lacks their inputs, for actions: what is done again after a crash,
 * or undone, has to reach them before the right plug-in is authorised.
 */
export class AbsentWaveform {
  private readonly parameters = new Map<string, WaveformParameter>();
  private readonly links: ParameterLinks;

  constructor(
    private readonly stored: Readonly<Record<string, unknown>>,
    links: Pick<ParameterLinks, 'outputState' | 'getParentContext'>,
    private readonly variableManager: ProtocolVariables,
  ) {
    const storeAll: StoreAllOperation = {
      doDry: () => [],
      getValues: () => ({}),
      do: (values = {}) => {
        for (const [name, { value, units }] of Object.entries(values)) {
          const parameter = this.getParameter(name);
          if (!parameter.userValueIsSet) parameter.setRawValue(value, {}, units);
        }
      },
      undo: names => {
        for (const name of names) this.getParameter(name).resetValue();
      },
    };
    this.links = {
      ...links,
      variableManager,
      getControlledValues: () => ({}),
      isConfirmed: () => true,
      waveformCalcInputAccess: { onInputValueChanged: () => {}, syncMetadata: () => {} },
      getStoreAllOtherWaveformValues: () => storeAll,
    };
  }

  getParameter(name: string): WaveformParameter {
    const existing = this.parameters.get(name);
    if (existing) return existing;
    const record = this.stored[name];
    const parameter = record
      ? WaveformParameter.read(record, { name }, 0, this.links)
      : new WaveformParameter({ name }, 0, this.links);
    this.parameters.set(name, parameter);
    return parameter;
  }

  write(): Record<string, unknown> {
    return {
      ...this.stored,
      ...Object.fromEntries([...this.parameters].map(([name, parameter]) => [name, writeWithUnits(parameter)])),
    };
  }

  /** The waveform has come, or its stage is gone. */
  dispose(): void {
    for (const parameter of this.parameters.values()) this.variableManager.forgetConsumer(parameter);
  }
}

/** Nothing is known of the input but its name: units and mode are kept as they were given. */
function writeWithUnits(parameter: WaveformParameter): StoredWaveformParameter {
  const { _usePeriod: usePeriod, valueBefore, unitsOfIncrement: incrementUnits } = parameter;
  const { oldUnits: userUnits } = valueBefore;
  return {
    ...parameter.write(),
    ...(usePeriod && { usePeriod }),
    ...(userUnits && { userUnits }),
    ...(incrementUnits && { incrementUnits }),
  };
}
