/*
 * Holds the state of a node that gives out one signal, whose visibility is kept under index 0 of
 * the inherited map. The signal itself is not stored: each read asks the host for it by display
 * name. With a host that offers no signals access, `signal` is undefined and no output counts as
 * visible.
 */
import type { Signal } from 'libs/chart-dataset/signal';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import { hasCalculationDefinitionSignalsAccess } from 'libs/signal-calculation-definition/calculation-definition-interfaces';
import { action, observable } from 'mobx';
import { GraphNodeTypes } from '../calculation-graph-types';
import { OutputOptionsModel } from '../components/output-options-model';
import { NodeStateBase } from './node-state-base';

/** A signal that a calculation makes. */
export class OutputNodeState extends NodeStateBase {
  @observable accessor description: string | undefined;
  /** What the user calls the signal; the engine makes the name unique. */
  @observable accessor _requestedSignalName: string | undefined;
  readonly popupOptions = new OutputOptionsModel(this);

  constructor(
    host: object,
    displayName: string,
    visibleInPreview?: boolean,
    requestedSignalName?: string,
    description?: string,
  ) {
    super(host, displayName, GraphNodeTypes.Output);
    // Only an explicit false hides the signal; when the argument is left out, the map stays empty,
    // which counts as visible.
    if (visibleInPreview === false) this.hiddenSignals.set(0, true);
    this._requestedSignalName = requestedSignalName;
    this.description = description;
  }

  /** As the calculation made it last. */
  get signal(): Signal | undefined {
    return hasCalculationDefinitionSignalsAccess(this.host) ? this.host.signalForOutput(this.displayName) : undefined;
  }

  get requestedSignalName(): string | undefined {
    return this._requestedSignalName;
  }
  @action setRequestedSignalName(name: string | undefined): void {
    this._requestedSignalName = name;
  }
  @action updateDescription(description: string): void {
    this.description = description;
  }

  /**
   * Empty as long as the host has no signal for this name, whatever the visibility flag says.
   */
  override get visibleOutputSignals(): readonly SignalId[] {
    const { signal } = this;
    return signal && this.isOutputSignalVisible(0) ? [signal.id] : [];
  }
}
