import { DiagramNode } from 'libs/diagram/diagram-node';
import type { CalculationNodeState } from './calculation-graph-types';

export class CalculationGraphNode extends DiagramNode<CalculationNodeState> {
  /** Calculation texts place the nodes of their functions by this name. */
  set ___metadata___(position: { x: number; y: number } | undefined) {
    if (position) this.layout.setPosition(position.x, position.y);
  }
}
