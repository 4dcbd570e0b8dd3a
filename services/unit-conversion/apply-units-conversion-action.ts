import { kPrototypeBlock } from 'libs/chart-dataset/dataset-interfaces';
import type { RecordingOfDataset } from 'libs/chart-dataset/dataset-types';
import type { Signal } from 'libs/chart-dataset/signal';
import { SignalId, SignalIdSchema } from 'libs/chart-dataset/signal-id';
import { Unit } from 'libs/chart-dataset/unit';
import { kCommonTxtUnknownSignal } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import type { Deserialize } from 'libs/persistence/load';
import type { Serialize } from 'libs/persistence/save';
import type { JsonObject } from 'libs/serialiser/model-schema';
import { ActionType, RecordingUserActionV2, userActionClass } from 'libs/undohistory/index';
import { requireExists } from 'libs/utility/assert';
import {
  convertInSight,
  type KeptScales,
  KeptScalesSchema,
  keepScalesOf,
  restoreScalesWithUnits,
} from 'libs/varn-channels/kept-scale';
import { compareStructural } from 'mobx';
import { z } from 'zod';

interface Inputs {
  signalId: SignalId;
  unit: Unit;
  blockStart: number;
  blockEndInclusive: number;
  /** One for each block of the range; none for a block in which the signal has no unit. */
  originalUnits: readonly (Unit | undefined)[];
  /** Of data to come: the conversion stays with that input. Former versions did not note it. */
  inputKind?: string;
}

const StoredSchema = z.object({
  signalId: SignalIdSchema,
  blockStart: z.number(),
  blockEndInclusive: z.number(),
  unit: z.unknown(),
  originalUnits: z.array(z.unknown()),
  inputKind: z.string().optional(),
  scales: KeptScalesSchema.default({}),
});

/** Gives a signal another unit in a range of blocks, which may include what is yet to be recorded. */
@userActionClass('7c4be0e6-0d0a-4b53-9a86-2f6b7f0c1d3e', 'Set units on signal')
export class ApplyUnitsConversionAction extends RecordingUserActionV2<RecordingOfDataset, Inputs> {
  signalId = new SignalId();
  blockStart = 0;
  blockEndInclusive = 0;
  unit = new Unit();
  originalUnits: readonly (Unit | undefined)[] = [];
  inputKind: string | undefined;
  private scales: KeptScales = {};
  /** Those that the lanes had after it, for a redo. */
  private newScales: KeptScales = {};

  override storeInputs({ signalId, blockStart, ...inputs }: Inputs): void {
    const { dataset } = this.getRecording();
    const inputKind = dataset.getInputKind(signalId, inputs.unit);
    super.storeInputs({ ...inputs, signalId: signalId.clone(), blockStart, inputKind });
    // A redo also reaches the blocks that were recorded meanwhile.
    if (blockStart === kPrototypeBlock) this.blockStart = dataset.getNumberOfBlocks();
    this.scales = keepScalesOf(this.getRecording(), this.signal);
  }
  override write(serialize: Serialize): JsonObject {
    return {
      signalId: this.signalId.write(),
      blockStart: this.blockStart,
      blockEndInclusive: this.blockEndInclusive,
      unit: serialize(this.unit),
      originalUnits: this.originalUnits.map(unit => (unit ? serialize(unit) : null)),
      inputKind: this.inputKind,
      scales: this.scales,
    };
  }
  override read(data: JsonObject, deserialize: Deserialize): void {
    super.read(data, deserialize);
    const stored = StoredSchema.parse(data);
    this.signalId = SignalId.read(stored.signalId);
    this.blockStart = stored.blockStart;
    this.blockEndInclusive = stored.blockEndInclusive;
    this.unit = deserialize<Unit>(stored.unit);
    this.inputKind = stored.inputKind;
    this.scales = stored.scales;
    this.originalUnits = stored.originalUnits.map(unit => (unit ? deserialize<Unit>(unit) : undefined));
  }

  getActionType(): ActionType {
    return ActionType.Setting;
  }
  getDescriptions() {
    const { signals } = this.getRecording().dataset;
    const signal = signals.get(this.signalId);
    return {
      short: localise('unit-actions.apply-units-conversion.shortdesc', 'Set units on signal'),
      long: localise(
        'unit-actions.apply-units-conversion.longdesc',
        '${0}',
        signal ? `'${signal.getUniqueDisplayName(signals.all)}'` : kCommonTxtUnknownSignal,
      ),
    };
  }

  private get signal(): Signal {
    return requireExists(this.getRecording().dataset.signals.get(this.signalId));
  }

  do(): void {
    const { blockStart, blockEndInclusive, unit, inputKind, signal } = this;
    convertInSight(this.getRecording(), signal, () =>
      signal.dataset.setUnit(signal.id, blockStart, blockEndInclusive, unit, inputKind),
    );
  }
  override redo(): void {
    this.do();
    restoreScalesWithUnits(this.getRecording(), this.newScales);
  }

  /** Blocks that were recorded since get what new data had before. */
  undo(): void {
    const { originalUnits, signal } = this;
    const { dataset, id } = signal;
    this.newScales = keepScalesOf(this.getRecording(), signal);
    // All at once where they had the same one: what is calculated from the signal follows each change.
    const runs: { first: number; last: number; unit: Unit }[] = [];
    let position = 0;
    signal.iterateOverBlockRange(this.blockStart, this.blockEndInclusive, block => {
      const isPrototype = block === kPrototypeBlock;
      const unit = isPrototype ? originalUnits.at(-1) : originalUnits[position];
      position = Math.min(position + 1, originalUnits.length - 1);
      if (!unit) return;
      const run = runs.at(-1);
      // When a window that has crashed comes back, a block that is still being recorded counts as one to come.
      const first = isPrototype ? Math.max(this.blockStart, dataset.getNumberOfBlocks()) : block;
      if (run && haveSameValues(run.unit, unit)) run.last = block;
      else runs.push({ first, last: block, unit });
    });
    for (const { first, last, unit } of runs) dataset.setUnit(id, first, last, unit, this.inputKind);
    restoreScalesWithUnits(this.getRecording(), this.scales);
  }
}

const haveSameValues = (a: Unit, b: Unit): boolean =>
  compareStructural(a.createUnitSys().getTwoPointConversionValues(), b.createUnitSys().getTwoPointConversionValues());
