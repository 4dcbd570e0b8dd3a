import type { SignalId } from 'libs/chart-dataset/signal-id';
import { hasCalculationDefinitionSignalsAccess } from 'libs/signal-calculation-definition/calculation-definition-interfaces';
import { action, observable } from 'mobx';
import { makeValidJsVariableName } from '../calculation-function-string-sanitize';
import { isInputNode } from '../calculation-graph-types';

/**
 * What a node of a calculation is. The host is the definition that owns the graph, or any other object for a node that
 * stands alone: whatever the host does not offer is left out.
 */
export abstract class NodeStateBase {
  nodeVariant = 'calculation';
  @observable accessor displayName: string;
  @observable accessor error: string | undefined;
  /** By output index. Only sources and outputs have signals to hide. */
  readonly hiddenSignals = observable.map<number, boolean>();

  constructor(
    readonly host: object,
    name: string,
    readonly type: string,
    error?: string,
  ) {
    this.displayName = name;
    this.error = error;
  }

  /** In the calculation text. */
  variableName(node: { type: string }): string {
    return makeValidJsVariableName(this.displayName, isInputNode(node));
  }

  @action updateName(uniqueName: string): void {
    this.displayName = uniqueName;
  }
  @action updateError(error?: string): void {
    this.error = error;
  }

  get visibleOutputSignals(): readonly SignalId[] {
    return [];
  }
  isOutputSignalVisible(output: number): boolean {
    return !this.hiddenSignals.get(output);
  }
  @action toggleOutputSignalVisible(output: number): void {
    this.hiddenSignals.set(output, this.isOutputSignalVisible(output));
    if (hasCalculationDefinitionSignalsAccess(this.host)) this.host.onOutputSignalVisibilityChanged();
  }
}
