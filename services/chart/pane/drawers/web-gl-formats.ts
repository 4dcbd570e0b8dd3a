/** How runs of values become lines: the programs of the graphics card, and what they need besides the values. */
import { MAX_NUMBER_OF_ITEMS_PER_CHUNK } from 'libs/chart-dataset/chunk';
import { setWebGlFactory, type WebGlFactory, type WebGlFormatBase } from 'libs/chart-dataset/web-gl-factory';
import type { BufferInfo, ProgramInfo } from 'twgl.js';
import { kVerticesPerItem } from './web-gl-buffers';
import type { GraphicsUtility, WebGlContextImpl } from './web-gl-context';
import { getWebGlContext } from './web-gl-context-access-impl';

export const kPointsPerItem1To1 = 1;
export const kPointsPerItem1ToN = 2;
/** Points with an x of their own: a whole chunk and the value behind it. Their corners can just be counted in 16 bits. */
export const kMaxNumClientXCoords = MAX_NUMBER_OF_ITEMS_PER_CHUNK + 1;
/** A stroke that leaves the lane is cut off this many half heights from its middle, so that long ones stay exact. */
export const kClipsPerViewPort = 2.0;

const kIndicesPerStroke = 6;

/** Around the line between two points a rectangle, in pixels, with room for round and soft ends. */
const vertexStage = (stepX: number) => `
  attribute float xcoords;
  attribute float corner;
  attribute float yvalues;
  attribute float ynext;
  uniform mat4 transform;
  uniform vec2 halfSize;
  uniform float radius;
  varying vec2 place;
  varying float span;

  void main() {
    if (!(abs(yvalues) < 3.0e38) || !(abs(ynext) < 3.0e38)) { // a gap in the data
      gl_Position = vec4(2.0, 2.0, 0.0, 1.0);
      return;
    }
    vec2 start = (transform * vec4(xcoords, yvalues, 0.0, 1.0)).xy * halfSize;
    vec2 end = (transform * vec4(xcoords + ${stepX.toFixed(1)}, ynext, 0.0, 1.0)).xy * halfSize;
    vec2 way = end - start;
    float limit = halfSize.y * ${kClipsPerViewPort.toFixed(1)};
    vec2 from = start;
    if (way.y != 0.0) {
      if (abs(start.y) > limit) from = start + way * clamp((sign(start.y) * limit - start.y) / way.y, 0.0, 1.0);
      if (abs(end.y) > limit) end = start + way * clamp((sign(end.y) * limit - start.y) / way.y, 0.0, 1.0);
    }
    span = distance(from, end);
    vec2 along = span > 0.0001 ? (end - from) / span : vec2(1.0, 0.0);
    vec2 across = vec2(-along.y, along.x);
    float reach = radius + 0.5;
    float side = mod(corner, 2.0) * 2.0 - 1.0;
    bool isEnd = corner > 1.5;
    place = vec2(isEnd ? span + reach : -reach, side * reach);
    gl_Position = vec4(((isEnd ? end + along * reach : from - along * reach) + across * side * reach) / halfSize, 0.0, 1.0);
  }`;

const kFragmentStage = `
  precision highp float;
  uniform vec3 traceColor;
  uniform float radius;
  varying vec2 place;
  varying float span;

  void main() {
    float covered = radius + 0.5 - length(vec2(place.x - clamp(place.x, 0.0, span), place.y));
    if (covered <= 0.0) discard;
    gl_FragColor = vec4(traceColor, min(covered, 1.0));
  }`;

/** Draws nothing without WebGL. Made again by itself when the context was lost. */
export class WebGlFormatBaseImpl implements WebGlFormatBase {
  shaderProgramInfo: ProgramInfo | undefined;
  constAttributesInfo: BufferInfo | undefined;
  private generation: number | undefined;

  constructor(
    readonly webGlContext: WebGlContextImpl,
    private readonly vertexStage: string,
    private readonly fragmentStage: string,
    private readonly utility: GraphicsUtility,
    private readonly pointsPerItem: number,
  ) {
    if (webGlContext.hasContext()) this.make();
    else console.warn('Traces will not be drawn: there is no WebGL context.');
  }

  private make(): void {
    const { webGlContext, utility } = this;
    const gl = webGlContext.getContext();
    if (!gl || this.generation === webGlContext.generation) return;
    this.generation = webGlContext.generation;
    this.shaderProgramInfo = utility.createProgramInfo(gl, [this.vertexStage, this.fragmentStage]);
    this.constAttributesInfo = utility.createBufferInfoFromArrays(gl, this.generateConstantAttributes());
  }

  generateConstantAttributes() {
    const vertices = kMaxNumClientXCoords * kVerticesPerItem;
    const xcoords = new Float32Array(vertices);
    const corner = new Float32Array(vertices);
    for (let i = 0; i < vertices; i++) {
      xcoords[i] = Math.floor(i / kVerticesPerItem) / this.pointsPerItem;
      corner[i] = i % kVerticesPerItem;
    }
    const indices = new Uint16Array((kMaxNumClientXCoords - 1) * kIndicesPerStroke);
    for (let stroke = 0; stroke < kMaxNumClientXCoords - 1; stroke++) {
      const first = stroke * kVerticesPerItem;
      indices.set([first, first + 1, first + 2, first + 2, first + 1, first + 3], stroke * kIndicesPerStroke);
    }
    return { xcoords: { numComponents: 1, data: xcoords }, corner: { numComponents: 1, data: corner }, indices };
  }

  setContextToUseProgram(context: unknown): void {
    this.make();
    const { shaderProgramInfo, constAttributesInfo } = this;
    if (!shaderProgramInfo || !constAttributesInfo) return;
    const webGlContext = context as WebGlContextImpl;
    // biome-ignore lint/correctness/useHookAtTopLevel: a program of the graphics card
    if (webGlContext.useProgram(shaderProgramInfo)) {
      webGlContext.setBuffersAndAttributes(shaderProgramInfo, constAttributesInfo);
    }
  }

  getProgramInfo(): ProgramInfo | undefined {
    return this.shaderProgramInfo;
  }

  /** One line through all of them. */
  drawItems(startItem: number, numberOfItems: number): void {
    const gl = this.webGlContext.getContext();
    const strokes = numberOfItems * this.pointsPerItem - 1;
    if (!gl || !this.shaderProgramInfo || strokes < 1) return;
    const firstByte = startItem * this.pointsPerItem * kIndicesPerStroke * Uint16Array.BYTES_PER_ELEMENT;
    gl.drawElements(gl.TRIANGLES, strokes * kIndicesPerStroke, gl.UNSIGNED_SHORT, firstByte);
  }
}

/** One value for each item. Draws every level of detail. */
export class WebGl1To1Format extends WebGlFormatBaseImpl {
  constructor(context: WebGlContextImpl, utility: GraphicsUtility) {
    super(context, vertexStage(1 / kPointsPerItem1To1), kFragmentStage, utility, kPointsPerItem1To1);
  }
}

/** Two values for each item, the second one half an item further. */
export class WebGlYRangeFormat extends WebGlFormatBaseImpl {
  constructor(context: WebGlContextImpl, utility: GraphicsUtility) {
    super(context, vertexStage(1 / kPointsPerItem1ToN), kFragmentStage, utility, kPointsPerItem1ToN);
  }
}

export class WebGlFactoryImpl implements WebGlFactory {
  createWebGlFormats(): WebGlFormatBase[] {
    const context = getWebGlContext();
    const utility = context.getGraphicsUtility();
    return [new WebGl1To1Format(context, utility), new WebGlYRangeFormat(context, utility)];
  }
}

/** To be called as a window starts, before anything is drawn. */
export const initWebGlFactory = (): (() => void) => setWebGlFactory(new WebGlFactoryImpl());
