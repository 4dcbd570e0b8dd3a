/** The movement summed over the latest events: each older one counts for this much less. */
const kOneOverDeadZoneFilterTC = 0.2;
const kDeadzoneSizePixels = 10;

export type DraggingState = 'none' | 'zooming' | 'scrolling';

/**
 * Decides whether a drag zooms (up and down) or scrolls (sideways). The first movement decides; after that the other axis
 * must have gathered more than the dead zone, so that an unsteady hand changes nothing.
 */
export class ScrollOrZoom {
  draggingState: DraggingState = 'none';
  private draggedFromDeadzoneX = 0;
  private draggedFromDeadzoneY = 0;
  private isFirstMove = true;

  move(dx: number, dy: number): DraggingState {
    this.draggedFromDeadzoneX += kOneOverDeadZoneFilterTC * (dx - this.draggedFromDeadzoneX);
    this.draggedFromDeadzoneY += kOneOverDeadZoneFilterTC * (dy - this.draggedFromDeadzoneY);
    const x = Math.abs(this.draggedFromDeadzoneX);
    const y = Math.abs(this.draggedFromDeadzoneY);
    const deadZone = kDeadzoneSizePixels * kOneOverDeadZoneFilterTC;
    const hasLeftX = this.isFirstMove ? x > y : x > deadZone;
    const hasLeftY = this.isFirstMove ? y > x : y > deadZone;
    this.isFirstMove = false;

    if (hasLeftY && !hasLeftX) this.draggingState = 'zooming';
    else if (hasLeftX && !hasLeftY) this.draggingState = 'scrolling';

    if (this.draggingState === 'zooming') this.draggedFromDeadzoneY = 0;
    else if (this.draggingState === 'scrolling') this.draggedFromDeadzoneX = 0;
    return this.draggingState;
  }
}
