export interface Point {
  x: number;
  y: number;
}

/** How long a pointer may rest on its way to a submenu before the item below it counts. */
const restMs = 200;

/** Follows the pointer through the menus, and lets it cross other items on its way to an open submenu. */
export class PointerAim {
  private last: Point | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;

  /** Runs `highlight` at once, or after a rest when the pointer is heading for the submenu. */
  follow(to: Point, submenu: DOMRect | undefined, highlight: () => void): void {
    const from = this.last;
    // The browser also reports a pointer at rest, when a menu opens or scrolls below it; the keyboard goes on then.
    if (from?.x === to.x && from.y === to.y) return;
    this.last = to;
    this.stop();
    if (from && submenu && headsTowards(from, to, submenu)) this.timer = setTimeout(highlight, restMs);
    else highlight();
  }

  stop(): void {
    clearTimeout(this.timer);
  }
}

function headsTowards(from: Point, to: Point, submenu: DOMRect): boolean {
  const edge = from.x < submenu.left ? submenu.left : from.x > submenu.right ? submenu.right : undefined;
  if (edge === undefined || to.x === from.x) return false;
  const share = (to.x - from.x) / (edge - from.x);
  if (share <= 0) return false;
  const arrival = from.y + (to.y - from.y) / share;
  const slack = 12; // no hand draws a straight line
  return arrival >= submenu.top - slack && arrival <= submenu.bottom + slack;
}
