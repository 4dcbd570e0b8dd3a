import { Persistable, varnSerializable } from 'libs/persistence';
import { action, computed, computedStruct, observable, observableRef } from 'mobx';
import {
  type Dimensions,
  type FlowDirection,
  kDefaultPanelLayout,
  type LayoutRules,
  type SizeRule,
} from './layout-rules';

/** How far a node is from its committed size while the user drags or the window is being resized. */
export interface ResizeProcess {
  readonly deltaW: number;
  readonly deltaH: number;
}

/**
 * A rectangle of the window, stored with the project. Its owner draws into `bounds`. The stack that holds it gives it its
 * position and size; a resize in progress counts in both until it is committed as a whole or replaced.
 */
export class ResizablePanelBase extends Persistable {
  @varnSerializable() @observable accessor id: string;
  @varnSerializable() @observable accessor order: number;
  @varnSerializable() @observable accessor w: SizeRule;
  @varnSerializable() @observable accessor h: SizeRule;
  @varnSerializable() @observable accessor flexRatio: number;
  @varnSerializable() @observable accessor insetW: number;
  @varnSerializable() @observable accessor insetH: number;
  /** Relative to the stack. */
  @varnSerializable() @observable accessor x = 0;
  @varnSerializable() @observable accessor y = 0;
  @varnSerializable() @observable accessor lastActualWidth = 0;
  @varnSerializable() @observable accessor lastActualHeight = 0;
  @varnSerializable() @observable accessor minimumWidth: number | undefined;
  @varnSerializable() @observable accessor minimumHeight: number | undefined;
  @observableRef accessor currentUserResize: ResizeProcess | undefined;

  constructor(rules: Partial<LayoutRules> = {}) {
    super();
    const { w, h, insetW, insetH, order, id, flexRatio } = { ...kDefaultPanelLayout, ...rules };
    this.w = w;
    this.h = h;
    this.insetW = insetW;
    this.insetH = insetH;
    this.order = order;
    this.id = id;
    this.flexRatio = flexRatio;
    if (typeof w === 'number') this.lastActualWidth = w;
    if (typeof h === 'number') this.lastActualHeight = h;
  }

  @computedStruct get dimensions(): Dimensions {
    return { w: this.lastActualWidth + this.currentResizeW, h: this.lastActualHeight + this.currentResizeH };
  }
  @computedStruct get bounds(): Dimensions & { x: number; y: number } {
    return { x: this.x, y: this.y, ...this.dimensions };
  }
  @computed get resizing(): boolean {
    return this.currentUserResize !== undefined;
  }
  minimum(side: keyof Dimensions): number {
    return (side === 'w' ? this.minimumWidth : this.minimumHeight) ?? 0;
  }
  get currentResizeW(): number {
    return this.currentUserResize?.deltaW ?? 0;
  }
  get currentResizeH(): number {
    return this.currentUserResize?.deltaH ?? 0;
  }

  @action setPosition(x: number, y: number): void {
    this.x = x;
    this.y = y;
  }

  /** Answers the size that the node really took. */
  @action resize(width: number, height: number, _flowDirection?: FlowDirection): Dimensions {
    this.lastActualWidth = Math.max(width, this.minimumWidth || width);
    this.lastActualHeight = Math.max(height, this.minimumHeight || height);
    return { w: this.lastActualWidth, h: this.lastActualHeight };
  }

  /** One that is under way is committed first. */
  @action startResize(): void {
    this.finishResize();
    this.currentUserResize = { deltaW: 0, deltaH: 0 };
  }

  /**
   * Moves the size away from the committed one, by `w` and `h` or, when they are `absolute`, to them. Answers what the
   * minimums leave of it; nothing without a resize in progress.
   */
  @action adjustSize(w: number, h: number, absolute = false): { newDeltaW: number; newDeltaH: number } | undefined {
    if (!this.currentUserResize) return undefined;
    const delta = (value: number, committed: number, minimum: number | undefined) =>
      Math.max(
        absolute ? value - committed : value,
        minimum === undefined ? Number.NEGATIVE_INFINITY : minimum - committed,
      );
    const newDeltaW = delta(w, this.lastActualWidth, this.minimumWidth);
    const newDeltaH = delta(h, this.lastActualHeight, this.minimumHeight);
    this.currentUserResize = { deltaW: newDeltaW, deltaH: newDeltaH };
    return { newDeltaW, newDeltaH };
  }

  @action finishResize(): void {
    const { w, h } = this.dimensions;
    this.lastActualWidth = w;
    this.lastActualHeight = h;
    this.currentUserResize = undefined;
  }

  @action setMargin(insetW: number, insetH: number): void {
    this.insetW = insetW;
    this.insetH = insetH;
  }

  /** From now on the node is stretched along the axis, unless it has this weight already. */
  @action setFlexRatio(ratio: number, direction: FlowDirection): void {
    if (ratio === this.flexRatio) return;
    this.flexRatio = ratio;
    this[direction === 'horizontally' ? 'w' : 'h'] = 'stretch';
  }

  /** An absent value takes the minimum away. */
  @action setMinimumSize(w?: number, h?: number): void {
    this.minimumWidth = w;
    this.minimumHeight = h;
  }
}
