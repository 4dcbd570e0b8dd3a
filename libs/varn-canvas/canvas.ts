/** A drawing surface that also works where no page exists: without an element it remembers its size and draws nothing. */
export class Canvas {
  /**
   * Written even when there is an element, but read only without one. Both stay undefined until a
   * size is set.
   */
  private storedWidth: number | undefined;
  private storedHeight: number | undefined;

  constructor(readonly element?: HTMLCanvasElement) {}

  get width(): number | undefined {
    // An element keeps whole numbers: a width set to 10.7 reads as 10 there, but as 10.7 without
    // one.
    return this.element ? this.element.width : this.storedWidth;
  }
  set width(width: number) {
    this.storedWidth = width;
    // Setting the size of an element also clears it and resets its context, even if the number is
    // the same.
    if (this.element) this.element.width = width;
  }

  get height(): number | undefined {
    return this.element ? this.element.height : this.storedHeight;
  }
  set height(height: number) {
    this.storedHeight = height;
    if (this.element) this.element.height = height;
  }

  getContext(kind: '2d', options?: CanvasRenderingContext2DSettings): CanvasRenderingContext2D | null;
  getContext(kind: 'webgl', options?: WebGLContextAttributes): WebGLRenderingContext | null;
  getContext(kind: 'webgl2', options?: WebGLContextAttributes): WebGL2RenderingContext | null;
  /**
   * Null without an element. An element sticks to the kind first asked for, so 'webgl' after '2d'
   * gives null too.
   */
  getContext(kind: string, options?: unknown): RenderingContext | null {
    return this.element?.getContext(kind, options) ?? null;
  }

  /** The whole of the other surface, its top left at (x, y). */
  drawImageAtLocation(source: Canvas, x: number, y: number): void {
    if (source.element) this.getContext('2d')?.drawImage(source.element, x, y);
  }

  drawImage(
    source: Canvas,
    sourceX: number,
    sourceY: number,
    sourceWidth: number,
    sourceHeight: number,
    x: number,
    y: number,
    width: number,
    height: number,
  ): void {
    // A source without an element holds no pixels, so nothing is drawn and the target stays as it
    // was.
    if (!source.element) return;
    const context = this.getContext('2d');
    context?.drawImage(source.element, sourceX, sourceY, sourceWidth, sourceHeight, x, y, width, height);
  }

  clearRect(left: number, top: number, width: number, height: number): void {
    this.getContext('2d')?.clearRect(left, top, width, height);
  }
}
