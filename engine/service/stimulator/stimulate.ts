import { kAdopt, kReEnable, type OutputStates, type Stimulation } from 'engine/devices/stimulus-messages';
import { TStimAction } from 'engine/protocol/enums';
import { ZorbelError } from 'engine/protocol/error';
import type { UnitRack } from '../devices/unit-rack';
import type { Sampler } from '../sampling/sampler';

const kStarts: readonly Stimulation['action'][] = [TStimAction.kStart, TStimAction.kRestart];

/** Carries out an action where a run has the outputs. Without one there is nothing to stop or change, and none can start. */
export function stimulate(rack: UnitRack, sampler: Sampler, stimulation: Stimulation): OutputStates {
  const { store, action, outputs, withRun } = stimulation;
  const run = store === undefined ? undefined : sampler.run(store);
  // One that comes with a run has nothing to start when that was refused meanwhile.
  if (kStarts.includes(action) && (run || !withRun)) {
    if (!run) throw new ZorbelError('Start sampling before you stimulate.', 'NOT_SAMPLING');
    for (const { serial } of outputs) {
      if (run.units.has(serial)) continue;
      const name = rack.find(serial)?.name ?? serial;
      throw new ZorbelError(
        `${name} does not sample: it was missing when the recording began, or all its inputs are off. Stop, see to it and start again to stimulate with it.`,
        'NOT_SAMPLING',
      );
    }
  }
  const states = run?.stimulate(stimulation) ?? { change: 0, playing: {}, shutDown: {} };
  for (const { serial, outputIndex } of outputs) {
    if (action === kAdopt || action === kReEnable) break;
    rack.find(serial)?.logStimulation({ action, outputIndex, tick: run?.tick ?? 0 });
  }
  return states;
}
