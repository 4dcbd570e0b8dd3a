/*
 * Tracks which signal calculations are applied in one list of channels, stores them with the
 * recording and prepares undoable changes to them. The user actions check their inputs and return
 * action objects; undoing an addition and doing a deletion both end in
 * removeAppliedSignalCalculation(). An instance from read() knows no channels, so
 * setDependencies() or upgradeLegacyRecordings() has to run before the methods that need them.
 * Each change replaces the list instead of altering it in place.
 */
import type { AppliedCalculations as CalculationsOfChannels } from 'libs/applied-signal-calculation/applied-calculation-interfaces';
import type { RecordingOfDataset } from 'libs/chart-dataset/dataset-types';
import { registerRecordingPlugin } from 'libs/persistence/read-write';
import type { SignalCalculation } from 'libs/signal-calculation/signal-calculation';
import { getSignalCalculations } from 'libs/signal-calculation/signal-calculations-access';
import type { CalculationDefinition } from 'libs/signal-calculation-definition/calculation-definition';
import { userAction } from 'libs/undohistory/index';
import {
  type ChannelDescriptorList,
  isRecordingChannelDescriptors,
} from 'libs/varn-channels/channel-descriptors-interfaces';
import { z } from 'zod';
import { AppliedCalculation, AppliedCalculationSchema } from './applied-calculation';
import type { ApplyOperation } from './apply-operation';
import { ApplySignalCalculationAction } from './apply-signal-calculation-action';
import { DeleteAppliedSignalCalculationAction } from './delete-applied-signal-calculation-action';

/** Stored: never change them. */
const kTypeId = 'AppliedCalculations';
/**
 * The schema accepts this number alone, so raising it without widening the schema makes read()
 * throw for recordings that were written with 1.
 */
const kVersion = 1;

const AppliedCalculationsSchema = z.object({
  _typeId_: z.literal(kTypeId),
  appliedCalculations: z.array(AppliedCalculationSchema),
  version: z.literal(kVersion),
});

/** The calculations that are shown in one list of channels. */
export class AppliedCalculations implements CalculationsOfChannels {
  readonly _typeId_ = kTypeId;
  /** In the order in which they were applied. */
  appliedCalculations: readonly AppliedCalculation[] = [];

  /**
   * The channels are optional because read() creates the instance before it can know them. The
   * factory is a parameter so that a caller can supply another way to make the entries.
   */
  constructor(
    private channels?: ChannelDescriptorList,
    private readonly makeAppliedCalculation = AppliedCalculation.create,
  ) {}

  static read(record: unknown): AppliedCalculations {
    const calculations = new AppliedCalculations();
    // Throws when the type id, the version or one entry does not fit, so a partly readable list is
    // never returned.
    const { appliedCalculations } = AppliedCalculationsSchema.parse(record);
    calculations.appliedCalculations = appliedCalculations.map(AppliedCalculation.read);
    return calculations;
  }
  write(): z.infer<typeof AppliedCalculationsSchema> {
    return {
      _typeId_: kTypeId,
      appliedCalculations: this.appliedCalculations.map(applied => applied.write()),
      version: kVersion,
    };
  }

  setDependencies(descriptors: ChannelDescriptorList): void {
    this.channels = descriptors;
    for (const applied of this.appliedCalculations) applied.setDependencies(descriptors);
  }
  /**
   * Keeps the channels as setDependencies() does, but lets each entry run its own upgrade instead
   * of merely receiving them.
   */
  upgradeLegacyRecordings(channels: ChannelDescriptorList): void {
    this.channels = channels;
    for (const applied of this.appliedCalculations) applied.upgradeLegacyRecordings(channels);
  }
  /**
   * Disposes the entries but leaves them in the list.
   */
  dispose(): void {
    for (const applied of this.appliedCalculations) applied.dispose();
  }

  get recording(): RecordingOfDataset {
    return this.requireRecording('channels must belong to a recording');
  }
  /**
   * Missing channels and channels outside a recording fail alike. The caller passes the message,
   * so that the getter and the user actions report the failure in their own words.
   */
  private requireRecording(message: string): RecordingOfDataset {
    const { channels } = this;
    if (!channels || !isRecordingChannelDescriptors(channels)) throw new Error(message);
    return channels.recording;
  }

  // Undoable changes

  @userAction uaApplySignalCalculation(definition: CalculationDefinition, operation: ApplyOperation) {
    const recording = this.requireRecording('cannot execute user action');
    return new ApplySignalCalculationAction({ recording, inputs: { definition, operation } });
  }
  @userAction uaRemoveSignalCalculation(signalCalculation: SignalCalculation) {
    const recording = this.requireRecording('cannot execute user action');
    // A calculation can be applied more than once. The latest entry goes to the action: if it was
    // applied in channel A and then in B, the one for B. The removal itself still takes all of
    // them.
    const appliedCalc = this.findAll(signalCalculation).at(-1);
    if (!appliedCalc) {
      throw new Error('Cannot remove signal calculation, there is no associated applied calculation');
    }
    return new DeleteAppliedSignalCalculationAction({ recording, inputs: { signalCalculation, appliedCalc } });
  }

  // Changes

  /** Not in the list yet. */
  createAppliedSignalCalculation(datasetCalc: SignalCalculation, operation: ApplyOperation): AppliedCalculation {
    const applied = this.makeAppliedCalculation(datasetCalc, operation);
    // The entry gets its channels before anyone sees it, and without channels this throws.
    applied.setDependencies(this.requireChannels());
    return applied;
  }
  applySignalCalculation(appliedCalc: AppliedCalculation): void {
    // The entry is in the list before apply() runs, so code that apply() triggers already finds it
    // there.
    this.appliedCalculations = [...this.appliedCalculations, appliedCalc];
    appliedCalc.apply();
  }

  /** The calculation itself stays. */
  removeAppliedCalculation(appliedCalc: AppliedCalculation): void {
    // An entry that is not in the list is disposed all the same; the filter then drops nothing.
    appliedCalc.dispose();
    this.appliedCalculations = this.appliedCalculations.filter(other => other !== appliedCalc);
  }

  /** The calculation goes from the dataset, and its signals from all channels. Fails when others are made from them. */
  removeAppliedSignalCalculation(signalCalculation: SignalCalculation): void {
    const { signals } = this.requireChannels().dataset;
    // A calculation without a calculationSys counts as having no dependents. The check precedes
    // every change, so a refusal leaves the channels and the dataset as they were.
    const dependent = signalCalculation.calculationSys?.getDependentSignals() ?? [];
    // Readouts have calculations of their own, whose outputs are no signals of the dataset.
    if (dependent.some(id => signals.findByZorbelId(id))) {
      const { displayName } = signalCalculation.definition;
      throw new Error(`Could not remove calculation:${displayName}calculation has dependent signals`);
    }
    // findAll() returns an array of its own, so the loop still reaches each entry while the list
    // is being replaced. The entries go first, while their calculation is still in the dataset.
    for (const applied of this.findAll(signalCalculation)) this.removeAppliedCalculation(applied);
    getSignalCalculations(this.requireChannels().dataset).remove(signalCalculation);
  }

  /**
   * Compares ids, not objects, so a calculation that was built again under its old id still finds
   * its entries.
   */
  findAll(signalCalculation: SignalCalculation): AppliedCalculation[] {
    return this.appliedCalculations.filter(applied => applied.signalCalculation.id === signalCalculation.id);
  }

  private requireChannels(): ChannelDescriptorList {
    if (!this.channels) throw new Error('The applied calculations belong to no channels yet');
    return this.channels;
  }
}

// The recording is ignored when reading, which is why the result has to be given its channels
// afterwards.
registerRecordingPlugin<object, AppliedCalculations>(kTypeId, {
  read: (_recording, record) => AppliedCalculations.read(record),
  write: calculations => calculations.write(),
});
