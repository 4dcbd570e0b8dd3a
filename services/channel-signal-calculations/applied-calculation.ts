/*
 * Keeps the signals of one calculation in step with the channels that show them, and can be stored
 * and read back. The calculation and the channel are held by id and looked up when needed, which
 * works once a list of channels has been set. Events of the calculation add, remove or bring back
 * signals, and events of the channel list move the stored channel id along. Anything that looks up
 * the calculation throws if the dataset no longer has it, so disposal has to come before the
 * calculation is taken out of the dataset.
 */
import type { SignalId } from 'libs/chart-dataset/signal-id';
import { isEventSource, type Listener } from 'libs/event-listeners/event-listeners';
import { type Watcher, watch } from 'libs/event-listeners/watcher';
import type { SignalCalculation, SignalCalculationEvent } from 'libs/signal-calculation/signal-calculation';
import { getSignalCalculations } from 'libs/signal-calculation/signal-calculations-access';
import { hasCalculationDefinitionSignalsAccess } from 'libs/signal-calculation-definition/calculation-definition-interfaces';
import type { ChannelDescriptor } from 'libs/varn-channels/channel-descriptor';
import type { ChannelDescriptorList, ChannelDescriptorsEvent } from 'libs/varn-channels/channel-descriptors-interfaces';
import { z } from 'zod';
import {
  type ApplyOperation,
  ApplyOperationSchema,
  PersistApplyCalcOperation,
  type StoredApplyOperation,
} from './apply-operation';

/**
 * The stored form. Parsing throws on a record of another shape, so nothing half-read gets into an
 * instance.
 */
export const AppliedCalculationSchema = z.object({
  signalCalculationId: z.string(),
  persistedOperation: ApplyOperationSchema,
});

/** How a signal was shown: an undo may bring it back. */
interface FormerDisplay {
  /**
   * Each channel that showed the signal, with the local ids of all its signals in their order at
   * that time.
   */
  channels: readonly { id: string; order: readonly string[] }[];
  colorIndex: number;
  eventDisplayMode: number;
}

/**
 * Ties one calculation to one channel: results that are new appear there, those that go leave every channel. It follows its
 * channel as others come and go before it. Once the channel itself has gone, new results appear nowhere.
 */
export class AppliedCalculation {
  /**
   * Undefined until a list is set. Before that there is no channel, and asking for the calculation
   * throws.
   */
  private descriptors: ChannelDescriptorList | undefined;
  /**
   * Set by apply() alone, and there only if the definition can be watched.
   */
  private definitionWatcher: Watcher | undefined;
  /** Of results that have gone, by their local ids. */
  private readonly formerDisplays = new Map<string, FormerDisplay>();

  constructor(
    readonly signalCalculationId: string,
    readonly persistedOperation: PersistApplyCalcOperation,
  ) {}

  static create({ id }: SignalCalculation, operation: ApplyOperation): AppliedCalculation {
    return new AppliedCalculation(id, new PersistApplyCalcOperation(operation));
  }
  static read(record: unknown): AppliedCalculation {
    const { signalCalculationId, persistedOperation } = AppliedCalculationSchema.parse(record);
    return new AppliedCalculation(signalCalculationId, PersistApplyCalcOperation.read(persistedOperation));
  }
  write(): { signalCalculationId: string; persistedOperation: StoredApplyOperation } {
    return { signalCalculationId: this.signalCalculationId, persistedOperation: this.persistedOperation.write() };
  }

  /**
   * Not kept, because the stored id moves when channels come and go. Callers have to expect
   * undefined.
   */
  get channel(): ChannelDescriptor | undefined {
    return this.persistedOperation.findChannel(this.descriptors);
  }
  /**
   * Throws both before a channel list is set and after the calculation has left the dataset.
   */
  get signalCalculation(): SignalCalculation {
    const { signalCalculationId } = this;
    const found = this.descriptors && getSignalCalculations(this.descriptors.dataset).get(signalCalculationId);
    if (!found) throw new Error(`Unable to find signal calculation used in channel ${signalCalculationId}`);
    return found;
  }

  /** With the sources, when they are shown in the channel as well. */
  get createdSignals(): SignalId[] {
    // The flag alone is not enough for the sources: a definition without access to signals cannot
    // tell which ones they are, so the outputs are returned alone.
    const { definition, outputSignals } = this.signalCalculation;
    const outputs = outputSignals.map(({ id }) => id);
    if (!this.persistedOperation.includeSourceSignalsInChannel) return outputs;
    if (!hasCalculationDefinitionSignalsAccess(definition)) return outputs;
    const all = this.descriptors?.dataset.signals.ids ?? [];
    return [...outputs, ...all.filter(id => definition.isInputSource(id))];
  }

  // Life

  setDependencies(descriptors: ChannelDescriptorList): void {
    // Must precede the assignment, since the listeners are taken off the list that is still held.
    if (this.descriptors) this.stopListening();
    this.descriptors = descriptors;
    this.signalCalculation.register(this.onCalculationEvent);
    if (isEventSource(descriptors)) descriptors.register(this.onDescriptorsEvent as Listener);
    this.upgradeLegacyRecordings(descriptors);
  }

  /** Older recordings do not say which channel it was: it is the first that shows a result. */
  upgradeLegacyRecordings(descriptors: ChannelDescriptorList): void {
    this.descriptors = descriptors;
    // A channel that is already known is kept. This also serves a calculation that lost its
    // channel, whose id is undefined as well.
    if (this.persistedOperation.channelDescriptorId !== undefined) return;
    // Goes through the calculated signals first and the channels second. If no channel shows a
    // result, the id stays undefined and a later call may still find one.
    for (const { id, calculationId } of descriptors.dataset.signals.calculated) {
      const channel = calculationId === this.signalCalculationId && descriptors.all.find(shown => shown.has(id));
      if (!channel) continue;
      this.persistedOperation.channelDescriptorId = channel.id;
      return;
    }
  }

  /**
   * Needs the channel list to be set. The signals are put into the channel here, and later changes
   * arrive through the listener and the watcher.
   */
  apply(): void {
    this.addCalculationSignals();
    const { signalCalculation } = this;
    signalCalculation.register(this.onCalculationEvent);
    const watched = watch(signalCalculation.definition);
    // Without a watcher the results stay shown, but a change of their visibility is not followed.
    if (watched.type === 'failed') return;
    this.definitionWatcher = watched.watcher;
    // Takes everything out and puts back what is visible now, which covers outputs that were
    // hidden as well as those newly shown.
    this.definitionWatcher.addEffect('output signal visibility changed', () => {
      this.removeCalcChannelSignals();
      this.addCalculationSignals();
    });
  }

  dispose(): void {
    // Comes first, while the calculation can still name its signals.
    this.removeCalcChannelSignals();
    this.stopListening();
    this.definitionWatcher?.dispose();
    this.definitionWatcher = undefined;
  }

  private stopListening(): void {
    this.signalCalculation.unregister(this.onCalculationEvent);
    if (isEventSource(this.descriptors)) this.descriptors.unregister(this.onDescriptorsEvent as Listener);
  }

  // The channel

  filterVisible(signals: readonly SignalId[]): readonly SignalId[] {
    // Compares ids by equals(), as two objects may stand for the same signal. A definition that
    // knows nothing of visibility lets all signals pass.
    const { definition } = this.signalCalculation;
    if (!hasCalculationDefinitionSignalsAccess(definition)) return signals;
    return signals.filter(signal => definition.visibleSignals.some(visible => visible.equals(signal)));
  }

  /**
   * Unlike the methods that merely filter, this one throws when the definition has no access to
   * signals, because it could not tell what to show.
   */
  addCalculationSignals(): void {
    const { definition } = this.signalCalculation;
    if (!hasCalculationDefinitionSignalsAccess(definition)) {
      throw new Error('Cannot apply a calculation because its definition does not have dataset signals access');
    }
    const { channel, persistedOperation, descriptors } = this;
    for (const id of definition.visibleSignals) {
      // The definition may name a signal that the dataset does not have, and such an id must not
      // get into a channel.
      if (!descriptors?.dataset.signals.has(id)) continue;
      if (persistedOperation.includeSourceSignalsInChannel || !definition.isInputSource(id)) channel?.add(id);
    }
  }
  addSignalToChannel(signal: SignalId): void {
    // Nothing is passed for removal, so this adds the signal if it is visible and otherwise passes
    // two empty lists.
    this.channel?.replaceSignals([], this.filterVisible([signal]));
  }
  removeSignalFromChannel(signal: SignalId): void {
    this.channel?.remove(signal);
  }
  removeSignalWhereverUsed(signal: SignalId): void {
    this.descriptors?.removeAllOccurencesOfSignal(signal);
  }
  /**
   * Has to run while the dataset still has the signal and the channels still show it. If the
   * dataset has lost it, an earlier note stays as it was.
   */
  private noteDisplay(id: SignalId): void {
    const signal = this.descriptors?.dataset.signals.get(id);
    if (!signal) return;
    const { colorIndex, eventDisplayMode } = signal;
    const channels = (this.descriptors?.all ?? [])
      .filter(channel => channel.has(id))
      .map(channel => ({ id: channel.id, order: channel.signalIds.map(({ localId }) => localId) }));
    this.formerDisplays.set(id.localId, { channels, colorIndex, eventDisplayMode });
  }
  /**
   * The signal is added to each channel before the order is restored, since the order has to
   * include it. A channel whose id is no longer found is skipped.
   */
  private showAsBefore(id: SignalId, { channels, colorIndex, eventDisplayMode }: FormerDisplay): void {
    const signal = this.descriptors?.dataset.signals.get(id);
    signal?.setColorIndex(colorIndex);
    signal?.setEventDisplayMode(eventDisplayMode);
    for (const { id: channelId, order } of channels) {
      const channel = this.descriptors?.all.find(one => one.id === channelId);
      channel?.add(id);
      channel?.restoreOrder(order);
    }
  }
  removeCalcChannelSignals(): void {
    for (const signal of this.createdSignals) this.removeSignalWhereverUsed(signal);
  }

  // Events

  private readonly onCalculationEvent = (event: SignalCalculationEvent): void => {
    const { includeSourceSignalsInChannel } = this.persistedOperation;
    switch (event.type) {
      case 'signal added': {
        // A result that was shown before returns to all its former channels with its colour. One
        // without a note goes to the calculation's own channel, if visible.
        const former = this.formerDisplays.get(event.id.localId);
        if (former) this.showAsBefore(event.id, former);
        else this.addSignalToChannel(event.id);
        break;
      }
      case 'signal removed':
        // Noted before the removal, after which no channel would hold the signal any more.
        this.noteDisplay(event.id);
        this.removeSignalWhereverUsed(event.id);
        break;
      case 'source added':
        if (includeSourceSignalsInChannel) this.addSignalToChannel(event.id);
        break;
      case 'source removed':
        // A source leaves this channel alone, as other channels may show it in their own right.
        if (includeSourceSignalsInChannel) this.removeSignalFromChannel(event.id);
        break;
      case 'calculation applied':
        this.channel?.copyUpdatedSignalIds(event.allOutputs);
    }
  };

  /** Channels are named by their places, which have changed already when one was added, and not yet when one goes. */
  private readonly onDescriptorsEvent = (event: ChannelDescriptorsEvent): void => {
    // The channel is looked up with the id from before the event, and the position taken from it
    // serves all comparisons below.
    const { persistedOperation, descriptors, channel } = this;
    if (!descriptors) return;
    if (event.type === 'clear all channels') {
      persistedOperation.channelDescriptorId = undefined;
      return;
    }
    const { atIndex } = event;
    const position = channel ? descriptors.all.indexOf(channel) : -1;
    if (event.type === 'channel descriptor added') {
      if (position < 0)
        this.upgradeLegacyRecordings(descriptors); // the undo of a removal brings the channel back
      else if (atIndex <= position) {
        // Example: the channel stands at 0 and another is added at 0. The id '0' now finds the
        // newcomer, so it becomes '1'. The cap keeps the id within the list.
        persistedOperation.channelDescriptorId = String(Math.min(position + 1, descriptors.all.length - 1));
      }
      return;
    }
    // Example: own position 1, removal at 0, so the id becomes '0'. The next line still compares
    // with the old position 1 and returns.
    if (atIndex < position) persistedOperation.channelDescriptorId = String(position - 1);
    if (atIndex !== position) return;
    // Must happen before the id is cleared, because the channel is found by it. The calculation
    // and its outputs stay in the dataset.
    for (const { id } of this.signalCalculation.outputSignals) this.removeSignalFromChannel(id);
    // The channel behind it takes over its place, and must not get the results.
    persistedOperation.channelDescriptorId = undefined;
  };
}
