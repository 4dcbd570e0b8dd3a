/**
 * One child window as the main window sees it. The browser reports neither moves nor resizes nor a closing, so `look` is
 * called again and again and tells what has changed since.
 */
import type { WindowKind } from './window-kinds';

export interface Bounds {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface WindowOptions extends Partial<Bounds> {
  title?: string;
  backgroundColor?: string;
  minWidth?: number;
  minHeight?: number;
}

/** What the main window does for the child's first script. */
export interface ChildStart {
  readonly id: string;
  readonly arguments: readonly string[];
  /** Empty: as its page says. */
  readonly title: string;
  readonly backgroundColor: string;
  /** The main window knows of the child, and listens to it. */
  readonly announced: Promise<void>;
  /** From now on the child follows theme changes itself. */
  takesTheme(): void;
  /** Its page goes; the window may be closing. */
  leaves(): void;
}

/** A size that is too small is mended once the user has stopped dragging. */
const smallFor = 300; // milliseconds

export type Change = 'moved' | 'resized' | 'closed';

export class ChildWindow {
  bounds: Bounds | undefined;
  hasLoaded = false;
  private sizeSince = 0;

  constructor(
    readonly id: string,
    /** The window that asked for it. */
    readonly owner: string,
    readonly kind: WindowKind,
    readonly options: WindowOptions,
    readonly view: Window,
  ) {}

  look(now: number): Change[] {
    if (this.view.closed) return ['closed'];
    const { screenX: x, screenY: y, innerWidth: width, innerHeight: height } = this.view;
    const former = this.bounds;
    if (!this.hasLoaded || this.view.document.hidden) return []; // not placed yet, or minimised
    this.bounds = { x, y, width, height };
    if (!former) return [];
    const changes: Change[] = [];
    if (former.x !== x || former.y !== y) changes.push('moved');
    if (former.width !== width || former.height !== height) {
      changes.push('resized');
      this.sizeSince = now;
    }
    if (now - this.sizeSince >= smallFor) this.keepLeastSize(width, height);
    return changes;
  }

  hasFocus(): boolean {
    return !this.view.closed && this.view.document.hasFocus();
  }

  close(): void {
    this.view.close();
  }

  private keepLeastSize(width: number, height: number): void {
    const leastWidth = this.options.minWidth ?? this.kind.minWidth;
    const leastHeight = this.options.minHeight ?? this.kind.minHeight;
    if (width >= leastWidth && height >= leastHeight) return;
    const { outerWidth, outerHeight } = this.view;
    this.view.resizeTo(
      Math.max(width, leastWidth) + outerWidth - width,
      Math.max(height, leastHeight) + outerHeight - height,
    );
  }
}
