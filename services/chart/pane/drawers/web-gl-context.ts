import { Canvas } from 'libs/varn-canvas/canvas';
import type { ClientArea } from 'libs/varn-channels/channels-interfaces';
import type { DrawingContext } from 'libs/varn-channels/data-driver/web-gl-context-access';
import {
  type BufferInfo,
  createBufferInfoFromArrays,
  createProgramInfo,
  type ProgramInfo,
  setBuffersAndAttributes,
  setUniforms,
} from 'twgl.js';
import {
  kItemSizeInBytes,
  kItemsAround,
  kItemsBefore,
  kVerticesPerItem,
  reclaimWebGlChunks,
  type WebGlBufferHandle,
  WebGlBufferHolder,
  webGlBufferDiscarder,
} from './web-gl-buffers';

/** Sizes from here on are mistakes. A canvas that takes one draws nothing any more. */
export const kMaxCanvasWidthPixels = 10_000_000;
export const kMaxCanvasHeightPixels = 10_000_000;

const graphicsUtility = { createProgramInfo, createBufferInfoFromArrays, setBuffersAndAttributes, setUniforms };
export type GraphicsUtility = typeof graphicsUtility;

type Floats = Float32Array<ArrayBufferLike>;

/**
 * The canvas on which all traces of the window are drawn, never shown itself. Without WebGL it offers no context, and whoever
 * draws leaves it at that. When the graphics card takes the context away and gives it back, buffers and programs are made
 * anew as they are needed, and all who show traces are told.
 *
 * Pixels hold the trace's colour and, as alpha, how much of the pixel the trace covers.
 */
export class WebGlContextImpl implements DrawingContext {
  static readonly webGlBufferDiscarder = webGlBufferDiscarder;
  readonly webGlCanvas: Canvas;
  readonly initialised: boolean;
  lastUsedProgramInfo: ProgramInfo | undefined;
  /** Another one after each loss: what was made before is void. */
  generation = 0;
  private readonly gl: WebGLRenderingContext | null;
  private readonly restoredListeners = new Set<() => void>();
  private frame: ClientArea = { leftPix: 0, topPix: 0, width: 0, height: 0 };
  private repeated = new Float32Array(0);

  constructor(
    canvas = new Canvas(document.createElement('canvas')),
    private readonly utility: GraphicsUtility = graphicsUtility,
  ) {
    this.webGlCanvas = canvas;
    this.gl = canvas.getContext('webgl', {
      antialias: false,
      depth: false,
      stencil: false,
      premultipliedAlpha: false,
    });
    this.initialised = this.gl !== null;
    if (!this.initialised) return;
    canvas.width = 0;
    canvas.height = 0;
    canvas.element?.addEventListener('webglcontextlost', event => event.preventDefault()); // else it never comes back
    canvas.element?.addEventListener('webglcontextrestored', () => this.onContextRestored());
  }

  initialisedOk(): boolean {
    return this.initialised;
  }
  getGraphicsUtility(): GraphicsUtility {
    return this.utility;
  }
  canvas(): Canvas {
    return this.webGlCanvas;
  }
  getContext(): WebGLRenderingContext | undefined {
    return this.gl && !this.gl.isContextLost() ? this.gl : undefined;
  }
  hasContext(): boolean {
    return this.getContext() !== undefined;
  }
  getHeight(): number {
    return this.webGlCanvas.height ?? 0;
  }
  get maxHeight(): number {
    const gl = this.getContext();
    return gl ? Math.min(gl.getParameter(gl.MAX_RENDERBUFFER_SIZE), gl.getParameter(gl.MAX_VIEWPORT_DIMS)[1]) : 0;
  }

  onRestored(listener: () => void): () => void {
    this.restoredListeners.add(listener);
    return () => this.restoredListeners.delete(listener);
  }
  private onContextRestored(): void {
    this.generation++;
    this.lastUsedProgramInfo = undefined;
    reclaimWebGlChunks();
    for (const listener of [...this.restoredListeners]) listener();
  }

  // Frames

  resizeBiggerIfNeeded(width: number, height: number): void {
    const { webGlCanvas } = this;
    const [wholeWidth, wholeHeight] = [Math.floor(width), Math.floor(height)];
    if ((webGlCanvas.width ?? 0) < wholeWidth && width < kMaxCanvasWidthPixels) webGlCanvas.width = wholeWidth;
    if (this.getHeight() < wholeHeight && height < kMaxCanvasHeightPixels) webGlCanvas.height = wholeHeight;
  }

  /** By default the whole canvas. The area's top lies at the top of the canvas, wherever the lanes are. */
  prepareForNewFrame(area?: ClientArea): void {
    const gl = this.getContext();
    if (!gl) return;
    this.frame = area ?? { leftPix: 0, topPix: 0, width: this.webGlCanvas.width ?? 0, height: this.getHeight() };
    gl.enable(gl.SCISSOR_TEST);
    this.limitToColumns(this.frame.leftPix, this.frame.width);
    gl.clearColor(0, 0, 0, 0);
    gl.clear(gl.COLOR_BUFFER_BIT);
    // Strokes of a trace overlap where they join. The pixel keeps the colour and the most that any of them covers.
    const greatest = gl.getExtension('EXT_blend_minmax')?.MAX_EXT ?? gl.FUNC_ADD;
    gl.enable(gl.BLEND);
    gl.blendEquationSeparate(gl.FUNC_ADD, greatest);
    gl.blendFuncSeparate(gl.ONE, gl.ZERO, gl.ONE, gl.ONE);
  }

  /** Of the frame, these columns alone are drawn on. */
  limitToColumns(firstColumn: number, columns: number): void {
    const { leftPix, width, height } = this.frame;
    const left = Math.max(leftPix, Math.floor(firstColumn));
    const right = Math.min(leftPix + width, Math.ceil(firstColumn + columns));
    this.getContext()?.scissor(left, this.getHeight() - height, Math.max(0, right - left), height);
  }

  viewport(left: number, bottom: number, width: number, height: number): void {
    this.getContext()?.viewport(left, bottom, width, height);
  }

  /** The area in pixels of the lanes' canvas; answers what the canvas really takes of it, from its bottom left. */
  viewportForLane({ leftPix, topPix, width, height }: ClientArea) {
    const top = Math.round(topPix) - this.frame.topPix;
    const whole = { width: Math.round(width), height: Math.round(height) };
    const bottom = this.getHeight() - top - whole.height;
    this.viewport(leftPix, bottom, whole.width, whole.height);
    return { ...whole, left: leftPix, bottom };
  }

  /** The columns of the last frame, to the same place on the layer. The pixels stay on the graphics card. */
  copyOntoLayer(layer: Canvas, firstColumn: number, columns: number, area: ClientArea): void {
    const width = Math.max(0, Math.min(columns, area.width - firstColumn));
    const { height, topPix } = area;
    if (!this.hasContext() || width === 0 || height === 0) return;
    const top = topPix - this.frame.topPix;
    layer.clearRect(firstColumn, topPix, width, height);
    layer.drawImage(this.webGlCanvas, firstColumn, top, width, height, firstColumn, topPix, width, height);
  }

  // Buffers. Lengths and places count values.

  createBufferInfoFromArrays(data: Floats): WebGlBufferHolder {
    const holder = this.createBufferInfoFromSize(data.length);
    this.write(holder, 0, data);
    holder.nonOverlappedDataLengthAsFloats = data.length;
    return holder;
  }

  createBufferInfoFromSize(spaceAsFloats: number): WebGlBufferHolder {
    const gl = this.requireContext();
    const buffer = gl.createBuffer();
    gl.bindBuffer(gl.ARRAY_BUFFER, buffer);
    gl.bufferData(gl.ARRAY_BUFFER, (spaceAsFloats + kItemsAround) * kItemSizeInBytes, gl.DYNAMIC_DRAW);
    const from = (item: number) => ({
      ...{ buffer, numComponents: 1, type: gl.FLOAT, normalize: false, stride: 0 },
      offset: (kItemsBefore + item) * kItemSizeInBytes,
    });
    const beside = { yearlier: from(-2), ybefore: from(-1), yafter: from(2), ylater: from(3) };
    const attribs = { ...beside, yvalues: from(0), ynext: from(1) };
    return new WebGlBufferHolder({ numElements: spaceAsFloats * kVerticesPerItem, attribs }, spaceAsFloats);
  }

  createWebGlBufferHandle(data: Floats, overlap = 0, nextData?: Floats, requestedSpace?: number): WebGlBufferHandle {
    const handle = webGlBufferDiscarder.createOrReuseObject();
    const needed = Math.max(requestedSpace ?? 0, data.length + overlap);
    if (!handle.obj || handle.obj.spaceAsFloats < needed) {
      this.releaseBuffer(handle);
      handle.obj = this.createBufferInfoFromSize(needed);
    }
    const holder = handle.obj;
    this.write(holder, 0, data);
    holder.nonOverlappedDataLengthAsFloats = data.length;
    holder.reduction = 1;
    holder.hasOverlap = false;
    if (overlap > 0) this.writeOverlap(holder, nextData);
    return handle;
  }

  /** Adds what is new. The answer may be another handle, which the chunk must keep. */
  updateWebGlBufferHandle(handle: WebGlBufferHandle, data: Floats, overlap = 0, nextData?: Floats): WebGlBufferHandle {
    const holder = handle.obj;
    if (!holder) {
      console.warn('updateWebGlBufferHandle: the handle has lost its buffer');
      return this.createWebGlBufferHandle(data, overlap, nextData);
    }
    if (holder.spaceAsFloats < data.length + overlap) return this.createWebGlBufferHandle(data, overlap, nextData);
    const old = holder.nonOverlappedDataLengthAsFloats;
    if (data.length > old) {
      this.write(holder, old, data.subarray(old));
      holder.nonOverlappedDataLengthAsFloats = data.length;
    }
    if (overlap > 0) this.writeOverlap(holder, nextData);
    return handle;
  }

  /** At once, where the buffer is of no more use. */
  releaseBuffer(handle: WebGlBufferHandle): void {
    const buffer = handle.obj?.buffer.attribs?.yvalues?.buffer;
    if (buffer) this.getContext()?.deleteBuffer(buffer);
    handle.obj = null;
  }

  private writeOverlap(holder: WebGlBufferHolder, nextData: Floats | undefined): void {
    if (!nextData?.length) return;
    this.write(holder, holder.nonOverlappedDataLengthAsFloats, nextData.subarray(0, 1));
    holder.hasOverlap = true;
  }

  private write({ buffer }: WebGlBufferHolder, place: number, data: Floats): void {
    const gl = this.requireContext();
    const length = data.length * kVerticesPerItem;
    if (this.repeated.length < length) this.repeated = new Float32Array(length);
    const { repeated } = this;
    for (let i = 0, to = 0; i < data.length; i++) {
      const value = data[i] as number;
      repeated[to++] = value;
      repeated[to++] = value;
      repeated[to++] = value;
      repeated[to++] = value;
    }
    gl.bindBuffer(gl.ARRAY_BUFFER, buffer.attribs?.yvalues?.buffer ?? null);
    gl.bufferSubData(gl.ARRAY_BUFFER, (kItemsBefore + place) * kItemSizeInBytes, repeated.subarray(0, length));
  }

  // Programs

  /** Whether it was another one before. */
  useProgram(program: ProgramInfo): boolean {
    if (program === this.lastUsedProgramInfo) return false;
    this.getContext()?.useProgram(program.program);
    this.lastUsedProgramInfo = program;
    return true;
  }
  setUniforms(program: ProgramInfo, uniforms: Record<string, unknown>): void {
    this.utility.setUniforms(program, uniforms);
  }
  /** Attributes that the description lacks stay as they are. */
  setBuffersAndAttributes(program: ProgramInfo, buffers: BufferInfo): void {
    const gl = this.getContext();
    if (gl) this.utility.setBuffersAndAttributes(gl, program, buffers);
  }

  private requireContext(): WebGLRenderingContext {
    if (!this.gl) throw new Error('Buffers for traces need WebGL, which this computer does not offer.');
    return this.gl;
  }
}
