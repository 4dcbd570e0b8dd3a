import { Pos2d, Size2d } from 'libs/geometry';
import { action, observable, observableRef } from 'mobx';
import { offsetThatWillCenterDiagramInViewport } from './diagram-traits';

const kMinScale = 0.5;
const kMaxScale = 1;
const kScaleChange = 0.05;

/** Which part of a diagram shows, and how large. A point w of the diagram is shown at w × scale + offset. */
export class DiagramViewport {
  readonly entityType = 'viewport';
  @observable accessor scale = 1;
  @observableRef accessor offset: Pos2d;
  @observableRef accessor size: Size2d;

  constructor(size = Size2d.zero, offset = Pos2d.zero) {
    this.size = size;
    this.offset = offset;
  }

  @action setViewportSize(size: Size2d): void {
    if (!size.equals(this.size)) this.size = size;
  }
  @action setOffset(offset: Pos2d): void {
    this.offset = offset;
  }
  addOffset(delta: Pos2d): void {
    this.setOffset(this.offset.add(delta));
  }

  toWorldPos({ x, y }: Pos2d): Pos2d {
    return Pos2d.from((x - this.offset.x) / this.scale, (y - this.offset.y) / this.scale);
  }

  centerWithinViewport(target: Size2d): void {
    this.setOffset(offsetThatWillCenterDiagramInViewport(this.size, target));
  }

  /** One step for each turn of the wheel. What lies under the pointer stays there. */
  @action setScaleFromMouseWheelDelta(delta: number, mouse: Pos2d): void {
    const under = this.toWorldPos(mouse);
    const scale =
      delta > 0 ? Math.max(kMinScale, this.scale - kScaleChange) : Math.min(kMaxScale, this.scale + kScaleChange);
    if (scale === this.scale) return;
    this.scale = scale;
    this.offset = Pos2d.from(mouse.x - under.x * scale, mouse.y - under.y * scale);
  }
}
