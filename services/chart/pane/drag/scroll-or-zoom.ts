/** The movement summed over the latest events: each older one counts for this much less. */
const kOneOverDeadZoneFilterTC = 0.2;
const kDeadzoneSizePixels = 10;

export type DraggingState = 'none' | 'zooming' | 'scrolling';

/**
 * Decides whether a drag zooms (up and down) or scrolls (sideways). The first movement decides; after that the other axis
 * must have gathered more than the dead zone, so that an unsteady hand changes nothing.
 */
export class ScrollOrZoom {
  state: DraggingState = 'none';
  private filteredX = 0;
  private filteredY = 0;
  private isFirstMove = true;

  move(dx: number, dy: number): DraggingState {
    this.filteredX += kOneOverDeadZoneFilterTC * (dx - this.filteredX);
    this.filteredY += kOneOverDeadZoneFilterTC * (dy - this.filteredY);
    const x = Math.abs(this.filteredX);
    const y = Math.abs(this.filteredY);
    const deadZone = kDeadzoneSizePixels * kOneOverDeadZoneFilterTC;
    const hasLeftX = this.isFirstMove ? x > y : x > deadZone;
    const hasLeftY = this.isFirstMove ? y > x : y > deadZone;
    this.isFirstMove = false;

    if (hasLeftY && !hasLeftX) this.state = 'zooming';
    else if (hasLeftX && !hasLeftY) this.state = 'scrolling';

    if (this.state === 'zooming') this.filteredY = 0;
    else if (this.state === 'scrolling') this.filteredX = 0;
    return this.state;
  }
}
