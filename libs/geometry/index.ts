/** Points, sizes and rectangles in pixels. None of them changes after it was made. */
import { type Maybe, None, Some } from 'libs/utility/maybe';

export class Pos2d {
  static readonly zero = new Pos2d(0, 0);

  private constructor(
    readonly x: number,
    readonly y: number,
  ) {}

  static create = ({ x, y }: { x: number; y: number }): Pos2d => new Pos2d(x, y);
  static from = (x: number, y: number): Pos2d => new Pos2d(x, y);

  add(other: Pos2d): Pos2d {
    return new Pos2d(this.x + other.x, this.y + other.y);
  }

  subtract(other: Pos2d): Pos2d {
    return new Pos2d(this.x - other.x, this.y - other.y);
  }

  equals(other: Pos2d): boolean {
    return this.x === other.x && this.y === other.y;
  }
}

export class Size2d {
  static readonly zero = new Size2d(0, 0);

  private constructor(
    readonly w: number,
    readonly h: number,
  ) {}

  /** None when an extent is negative. */
  static create = (w: number, h: number): Maybe<Size2d> => (w < 0 || h < 0 ? None() : Some(new Size2d(w, h)));

  equals(other: Size2d): boolean {
    return this.w === other.w && this.h === other.h;
  }
}

export class Rect2d {
  static readonly empty = new Rect2d(Pos2d.zero, Size2d.zero);

  private constructor(
    private readonly position: Pos2d,
    private readonly size: Size2d,
  ) {}

  static create = (position: Pos2d, size: Size2d): Rect2d => new Rect2d(position, size);

  /** From the box that the layout reports for an element; none when an extent is negative. */
  static from = (box: { left: number; top: number; width: number; height: number }): Maybe<Rect2d> =>
    Size2d.create(box.width, box.height).map(size => new Rect2d(Pos2d.from(box.left, box.top), size));

  get left(): number {
    return this.position.x;
  }
  get top(): number {
    return this.position.y;
  }
  get right(): number {
    return this.left + this.width;
  }
  get width(): number {
    return this.size.w;
  }
  get height(): number {
    return this.size.h;
  }

  /** The left and top edge belong to the rectangle, so that of two neighbours only one holds a point. */
  includes({ x, y }: Pos2d): boolean {
    return x >= this.left && x < this.right && y >= this.top && y < this.top + this.height;
  }

  moveTo(position: Pos2d): Rect2d {
    return new Rect2d(position, this.size);
  }

  equals(other: Rect2d): boolean {
    return this.position.equals(other.position) && this.size.equals(other.size);
  }
}
