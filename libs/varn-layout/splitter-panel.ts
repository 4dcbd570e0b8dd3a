import { persistableClass } from 'libs/persistence';
import { action } from 'mobx';
import type { Dimensions, FlowDirection } from './layout-rules';
import { ResizablePanelBase } from './resizable-panel-base';

export const kSplitterThicknessPixels = 5;

/** The stack whose children the splitter divides. */
export interface SplitStack {
  startMovingSplitter(splitter: SplitterPanel): void;
  adjustSplitter(splitter: SplitterPanel, delta: number): void;
  finishMovingSplitter(splitter: SplitterPanel): void;
}

/** The handle between two children of a stack. Its owner links it to the stack, also after it was read. */
@persistableClass('SplitterPanel')
export class SplitterPanel extends ResizablePanelBase {
  parent: SplitStack | undefined;

  constructor(
    order?: number,
    readonly thickness = kSplitterThicknessPixels,
  ) {
    super({ w: 'custom', h: 'custom', id: 'splitter', ...(order !== undefined && { order }) });
  }

  init(parent: SplitStack): void {
    this.parent = parent;
  }

  @action override resize(width: number, height: number, flowDirection?: FlowDirection): Dimensions {
    return flowDirection === 'horizontally'
      ? super.resize(this.thickness, height)
      : super.resize(width, this.thickness);
  }

  startAdjusting(): void {
    this.parent?.startMovingSplitter(this);
  }
  /** Pixels along the stack's axis since the drag began. */
  adjustPos(delta: number): void {
    this.parent?.adjustSplitter(this, delta);
  }
  finishAdjusting(): void {
    this.parent?.finishMovingSplitter(this);
  }
}
