/** Stacks of layout nodes. */
import { list, objectNoRefs, persistableClass, varnSerializable } from 'libs/persistence';
import { action, observable, observableShallow } from 'mobx';
import type { Dimensions, FlowDirection, LayoutRules } from './layout-rules';
import { ResizablePanelBase } from './resizable-panel-base';
import type { SplitStack, SplitterPanel } from './splitter-panel';

type Axis = keyof Dimensions;

const kDirections: Record<Axis, FlowDirection> = { w: 'horizontally', h: 'vertically' };

/** Whether the regions view is shown is not kept with the project. */
const kRegionsViewViewId = 'Regions View';

/**
 * Lays its children out one after the other, along its longer side. Children of a fixed size get it, the stretched ones
 * share the rest by weight; none of these gets more than the stack has, whatever sizes were stored, since views ask for memory
 * by their size. It lays them out again whenever its size or its children change.
 */
@persistableClass('StackedPanels')
export class FlowedPanels extends ResizablePanelBase implements SplitStack {
  @varnSerializable(list(objectNoRefs())) @observableShallow accessor panels: ResizablePanelBase[] = [];
  /** The gaps between neighbours in a horizontal and in a vertical flow. */
  @varnSerializable() @observable accessor childPadW = 0;
  @varnSerializable() @observable accessor childPadH = 0;
  /** Set where a stretched child that needs its minimum takes it from the others. Else they reach past the far edge. */
  keepsMinimumsInside = false;

  get isHorizontal(): boolean {
    const { w, h } = this.dimensions;
    return w >= h;
  }

  get stretchedChildren(): ResizablePanelBase[] {
    return this.panels.filter(panel => panel[this.axis] === 'stretch');
  }
  get numberOfStretchedChildren(): number {
    return this.stretchedChildren.length;
  }

  getById(id: string): ResizablePanelBase | undefined {
    return this.panels.find(panel => panel.id === id);
  }

  @action add(panel: ResizablePanelBase): void {
    this.panels = [...this.panels, panel].toSorted((a, b) => a.order - b.order);
    this.flow();
  }

  @action removeById(id: string): void {
    this.panels = this.panels.filter(panel => panel.id !== id);
    this.flow();
  }

  @action setGapBetweenChildren(padW: number, padH: number): void {
    this.childPadW = padW;
    this.childPadH = padH;
  }

  @action override resize(width: number, height: number, flowDirection?: FlowDirection): Dimensions {
    const taken = super.resize(width, height, flowDirection);
    this.flow();
    return taken;
  }

  @action override adjustSize(w: number, h: number, absolute?: boolean) {
    const deltas = super.adjustSize(w, h, absolute);
    this.flow();
    return deltas;
  }

  @action flow(): void {
    const { axis, panels } = this;
    const across = axis === 'w' ? 'h' : 'w';
    const room = this.dimensions[axis] - 2 * this.inset(axis);
    const breadth = this.dimensions[across] - 2 * this.inset(across);
    const shareOfGaps = Math.floor(((panels.length - 1) * this.gap(axis)) / panels.length);
    const give = (panel: ResizablePanelBase, extent: number): number => {
      const rule = panel[across];
      const size = { [axis]: extent, [across]: typeof rule === 'number' ? rule : breadth } as unknown as Dimensions;
      return panel.resize(size.w, size.h, kDirections[axis])[axis];
    };

    const [only] = panels;
    if (only && panels.length === 1 && axis === 'w') {
      give(only, room);
    } else {
      let remaining = room;
      for (const panel of panels) {
        const rule = panel[axis];
        if (rule !== 'stretch') remaining -= give(panel, (rule === 'custom' ? remaining : rule) - shareOfGaps);
      }
      let stretched = this.stretchedChildren;
      const shareOf = ({ flexRatio }: ResizablePanelBase): number => {
        const weights = stretched.reduce((sum, panel) => sum + panel.flexRatio, 0);
        return remaining * (weights > 0 ? flexRatio / weights : 1 / stretched.length) - shareOfGaps;
      };
      const isTooSmall = (panel: ResizablePanelBase) => shareOf(panel) < panel.minimum(axis);
      while (this.keepsMinimumsInside) {
        const small = stretched.find(isTooSmall);
        if (!small) break;
        remaining -= give(small, 0) + shareOfGaps;
        stretched = stretched.filter(panel => panel !== small);
      }
      for (const panel of stretched) give(panel, Math.min(room, shareOf(panel)));
    }
    this.positionChildren();
  }

  @action positionChildren(): void {
    const { axis } = this;
    let [x, y] = [this.insetW, this.insetH];
    for (const panel of this.panels) {
      panel.setPosition(x, y);
      const extent = panel.dimensions[axis] + this.gap(axis);
      if (axis === 'w') x += extent;
      else y += extent;
    }
  }

  @action startMovingSplitter(splitter: SplitterPanel): void {
    for (const neighbour of this.neighboursOf(splitter)) neighbour?.startResize();
  }

  /** What one neighbour gains the other loses. One that is at its minimum stops both. */
  @action adjustSplitter(splitter: SplitterPanel, delta: number): void {
    const { axis } = this;
    const adjust = (panel: ResizablePanelBase | undefined, by: number): number | undefined => {
      const kept = axis === 'w' ? panel?.adjustSize(by, 0) : panel?.adjustSize(0, by);
      return kept?.[axis === 'w' ? 'newDeltaW' : 'newDeltaH'];
    };
    const [before, after] = this.neighboursOf(splitter);
    const keptBefore = adjust(before, delta);
    const keptAfter = adjust(after, -delta);
    if (keptBefore !== undefined && keptBefore !== delta) adjust(after, -keptBefore);
    else if (keptAfter !== undefined && keptAfter !== -delta) adjust(before, -keptAfter);
    this.positionChildren();
  }

  /** From now on the neighbours keep their share of the stack. */
  @action finishMovingSplitter(splitter: SplitterPanel): void {
    const neighbours = this.neighboursOf(splitter).filter(panel => panel !== undefined);
    for (const neighbour of neighbours) neighbour.finishResize();
    for (const neighbour of neighbours) this.updateChildWeight(neighbour);
  }

  updateChildWeight(child: ResizablePanelBase): void {
    const { axis } = this;
    child.setFlexRatio(child.dimensions[axis] / this.dimensions[axis], kDirections[axis]);
  }

  override onDeserializeComplete(): void {
    this.removeById(kRegionsViewViewId);
    this.resize(this.lastActualWidth, this.lastActualHeight);
  }

  private get axis(): Axis {
    return this.isHorizontal ? 'w' : 'h';
  }
  private inset(axis: Axis): number {
    return Math.max(0, axis === 'w' ? this.insetW : this.insetH);
  }
  private gap(axis: Axis): number {
    return axis === 'w' ? this.childPadW : this.childPadH;
  }

  private neighboursOf(splitter: SplitterPanel): [ResizablePanelBase | undefined, ResizablePanelBase | undefined] {
    const index = this.panels.indexOf(splitter);
    return [this.panels[index - 1], this.panels[index + 1]];
  }
}

@persistableClass('HorizontalStack')
export class HorizontalStack extends FlowedPanels {
  override get isHorizontal(): boolean {
    return true;
  }
}

@persistableClass('VerticalStack')
export class VerticalStack extends HorizontalStack {
  override get isHorizontal(): boolean {
    return false;
  }
}

/** Starts with a weight of 1 whatever its rules say. */
@persistableClass('FluidStack')
export class FluidStack extends FlowedPanels {
  constructor(rules: Partial<LayoutRules> = {}) {
    super({ ...rules, flexRatio: 1 });
  }
}
