/** The place of a panel area, which whoever lays it out moves and sizes. */
import { observableRef } from 'mobx';

interface LeafRules {
  /** Among its siblings. */
  order?: number;
  id?: string;
}

export class LayoutLeaf {
  readonly order: number;
  readonly id: string;
  /** Pixels. */
  @observableRef accessor bounds: Readonly<Record<'x' | 'y' | 'w' | 'h', number>> = { x: 0, y: 0, w: 0, h: 0 };

  constructor({ order = 0, id = '' }: LeafRules) {
    this.order = order;
    this.id = id;
  }
}
