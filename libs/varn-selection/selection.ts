/*
 * Keeps a marked stretch of time and its channels, and derives the signals in it. The stored part
 * lives in state: the two ends as they were dragged, and either all channels or a list of ids. Ids
 * are turned into channels through channelDescriptors and those into a SignalSet, so the dataset
 * and the descriptors must be set first, by the constructor or by setDependencies after reading.
 * Other code should read leftTickPos and rightTickPos where order matters, since the start can lie
 * after the end.
 */
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import { SignalSet } from 'libs/chart-dataset/signal-set';
import { TickPosition } from 'libs/chart-dataset/types';
import { objectNoRefs, Persistable, persistableClass, varnSerializable } from 'libs/persistence/index';
import { action, computed, observableRef } from 'mobx';
import { kSelectionPropertiesId } from './selection-interfaces';
import { SelectionPersistState } from './selection-persist';

/** A lane of a chart, or its description. */
export interface SelectableChannel {
  /**
   * Selections store this id, so it must stay the same for a channel to be found again.
   */
  readonly id: string;
  readonly signalIds: readonly SignalId[];
}

export interface SelectableChannels {
  readonly all: readonly SelectableChannel[];
  get(id: string): SelectableChannel | undefined;
}

/** The stretch of time that the user marked in a chart, from where it was begun, over all channels or some. */
@persistableClass('Selection')
export class Selection extends Persistable {
  @varnSerializable(objectNoRefs(), { dataType: 'data' }) @observableRef accessor state = new SelectionPersistState();
  readonly propertiesId = kSelectionPropertiesId;
  readonly propertiesTitle = 'Selection Properties';
  @observableRef accessor dataset: Dataset | undefined;
  @observableRef accessor channelDescriptors: SelectableChannels | undefined;

  constructor(
    dataset?: Dataset,
    channelDescriptors?: SelectableChannels,
    startTickPos = new TickPosition(),
    endTickPos = new TickPosition(),
    channelsInSelection: 'ALL' | readonly SelectableChannel[] = 'ALL',
  ) {
    super();
    this.dataset = dataset;
    this.channelDescriptors = channelDescriptors;
    this.state.startTickPos = startTickPos;
    this.state.endTickPos = endTickPos;
    if (channelsInSelection !== 'ALL') {
      this.state.isAllChannels = false;
      this.state._channelsInSelection = channelsInSelection.map(({ id }) => id);
    }
  }

  /**
   * The dataset and descriptors are not stored, so a selection that was read has to be given them
   * before its channels or signals are asked for.
   */
  setDependencies(dataset: Dataset, channelDescriptors: SelectableChannels): void {
    this.dataset = dataset;
    this.channelDescriptors = channelDescriptors;
  }

  dispose(): void {}

  get startTickPos(): TickPosition {
    return this.state.startTickPos;
  }
  /** Before the start when the selection was made from right to left. */
  get endTickPos(): TickPosition {
    return this.state.endTickPos;
  }
  /** Also those to come. */
  get isAllChannels(): boolean {
    return this.state.isAllChannels;
  }

  /**
   * The stored ends are never swapped; left and right are worked out from this. Dragging from
   * block 1, offset 500 to block 0, offset 20 gives true, with the latter as left.
   */
  get wasCreatedRightToLeft(): boolean {
    return this.startTickPos.isGreaterThan(this.endTickPos);
  }
  get leftTickPos(): TickPosition {
    return this.wasCreatedRightToLeft ? this.endTickPos : this.startTickPos;
  }
  get rightTickPos(): TickPosition {
    return this.wasCreatedRightToLeft ? this.startTickPos : this.endTickPos;
  }
  @computed get isSinglePoint(): boolean {
    return this.leftTickPos.isEqualTo(this.rightTickPos);
  }

  get channelsInSelection(): readonly SelectableChannel[] {
    const { channelDescriptors } = this;
    if (!channelDescriptors) {
      console.error('Trying to access selection signals before dependencies have been set');
      return [];
    }
    // Asked anew each time, so channels added later belong to the selection too.
    if (this.isAllChannels) return channelDescriptors.all;
    // An id whose channel is gone is skipped with a warning but stays in the state, so the channel
    // counts again if it returns.
    return this.state._channelsInSelection.flatMap(id => {
      const channel = channelDescriptors.get(id);
      if (!channel) console.warn(`Unable to find channel descriptor in selection. ID: ${id}.`);
      return channel ?? [];
    });
  }

  @computed get signalSet(): SignalSet {
    // Made without ids, the set stands for all signals, which is not equal to one that lists each
    // of them.
    if (this.isAllChannels) return SignalSet.create(this.dataset);
    const ids: SignalId[] = [];
    for (const id of this.channelsInSelection.flatMap(({ signalIds }) => signalIds)) {
      // Channels may share signals: with 0 and 1 in one and 1 and 2 in another, the set gets 0, 1
      // and 2, in the order of first appearance.
      if (!ids.some(existing => existing.equals(id))) ids.push(id);
    }
    return SignalSet.create(this.dataset, ids);
  }

  /** Takes over another selection. What would not change is left alone, so that nobody is told of it. */
  @action set(other: Selection): void {
    const { state } = this;
    state.isAllChannels = other.isAllChannels;
    // When the other covers all channels, the old ids stay behind unread.
    if (!state.isAllChannels) {
      const ids = other.channelsInSelection.map(({ id }) => id);
      const current = state._channelsInSelection;
      // Order does not count: ids that merely moved leave the array, and whoever observes it,
      // alone.
      if (ids.length !== current.length || ids.some(id => !current.includes(id))) state._channelsInSelection = ids;
    }
    if (!this.startTickPos.isEqualTo(other.startTickPos)) state.startTickPos = other.startTickPos;
    if (!this.endTickPos.isEqualTo(other.endTickPos)) state.endTickPos = other.endTickPos;
  }

  /**
   * Compares left with left, so the direction of dragging makes no difference.
   */
  isSameAs(other: Selection): boolean {
    return (
      this.leftTickPos.isEqualTo(other.leftTickPos) &&
      this.rightTickPos.isEqualTo(other.rightTickPos) &&
      this.signalSet.isEqualTo(other.signalSet)
    );
  }

  /**
   * The direction is kept, as start and end are copied rather than left and right. Ids without a
   * channel are not carried over.
   */
  clone(): Selection {
    return new Selection(
      this.dataset,
      this.channelDescriptors,
      this.startTickPos.clone(),
      this.endTickPos.clone(),
      this.isAllChannels ? 'ALL' : this.channelsInSelection,
    );
  }
}
