/*
 * Stands for a signal that goes into a calculation, without storing which: `signalId` asks the
 * host by display name, and `signal` looks that id up among all signals of the host. Picking an
 * item from `channelsList` runs through `setSignalId` to the host, and later reads show what the
 * host then holds. If the host offers no signals access, the lookups give undefined, the list has
 * no columns and setting an id does nothing.
 */
import type { Signal } from 'libs/chart-dataset/signal';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import type { MultiColumnListModel } from 'libs/components/list/components/list-models';
import {
  hasCalculationDefinitionSignalsAccess,
  hasCalculationInputs,
} from 'libs/signal-calculation-definition/calculation-definition-interfaces';
import { action } from 'mobx';
import { GraphNodeTypes } from '../calculation-graph-types';
import { SourceOptionsModel } from '../components/source-options-model';
import { InputNodeStateBase } from './input-node-state';

/** A signal that a calculation takes. Which one it is, the definition knows. */
export class SourceNodeState extends InputNodeStateBase {
  default: unknown;
  readonly popupOptions = new SourceOptionsModel(this);

  constructor(host: object, displayName: string, visibleInPreview?: boolean, description?: string) {
    super(host, displayName, GraphNodeTypes.Source);
    this.description = description;
    if (visibleInPreview === false) this.hiddenSignals.set(0, true);
  }

  get signalId(): SignalId | undefined {
    return hasCalculationDefinitionSignalsAccess(this.host) ? this.host.getSourceSignal(this.displayName) : undefined;
  }
  get signal(): Signal | undefined {
    const { host, signalId } = this;
    if (!signalId || !hasCalculationDefinitionSignalsAccess(host)) return undefined;
    // Undefined if the id matches none of the host's signals, so an id alone does not guarantee a
    // signal.
    return host.allSignals.find(({ id }) => id.equals(signalId));
  }
  get signalName(): string | undefined {
    const { signal } = this;
    // Unique within the signal's own dataset, whereas `channelsList` compares names across all
    // signals of the host.
    return signal?.getUniqueDisplayName(signal.dataset.signals.all);
  }
  setSignalId(zorbelId: string): void {
    if (hasCalculationDefinitionSignalsAccess(this.host)) this.host.setSourceSignal(this.displayName, zorbelId);
  }

  /** The signals that it may take, by where they come from. */
  get channelsList(): MultiColumnListModel {
    const { host, signalId } = this;
    const [available, all] = hasCalculationDefinitionSignalsAccess(host)
      ? [host.availableSources, host.allSignals]
      : [[], []];
    // Both columns draw on the available sources and split them by `isCalculated`, so a signal
    // stands in one of them at most.
    const column = (title: string, calculated: boolean) => ({
      title,
      list: {
        options: { type: 'basic-with-select', showTooltip: true } as const,
        items: available
          .filter(({ isCalculated }) => isCalculated === calculated)
          .map(signal => ({
            id: signal.id.zorbelId ?? '',
            name: signal.getUniqueDisplayName(all),
            selected: signalId?.equals(signal.id) ?? false,
          })),
        onItemClicked: ({ id }: { id: string }) => this.setSignalId(id),
      },
    });
    const columns = [column('Recorded:', false), column('Calculated:', true)];
    // A column without items is dropped together with its title.
    return { columns: columns.filter(({ list }) => list.items.length > 0) };
  }

  /**
   * Unlike `updateDescription`, this does not report back to the host.
   */
  @action updateInfo(description: string | undefined): void {
    this.description = description;
  }
  @action setDefaultValue(value: unknown): void {
    this.default = value;
  }
  onInfoUpdated(): void {
    const { host, displayName, description } = this;
    if (hasCalculationInputs(host)) host.setInputInfo(displayName, { description });
  }

  /**
   * Needs only the id: a source whose id finds no signal in the host is still listed here.
   */
  override get visibleOutputSignals(): readonly SignalId[] {
    const { signalId } = this;
    return signalId && this.isOutputSignalVisible(0) ? [signalId] : [];
  }
}
