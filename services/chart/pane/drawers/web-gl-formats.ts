/** How runs of values become lines: the programs of the graphics card, and what they need besides the values. */
import { MAX_NUMBER_OF_ITEMS_PER_CHUNK } from 'libs/chart-dataset/chunk';
import { setWebGlFactory, type WebGlFactory, type WebGlFormatBase } from 'libs/chart-dataset/web-gl-factory';
import type { BufferInfo, ProgramInfo } from 'twgl.js';
import { kLeastSeen, kLeastTurn, kOnBorder } from './signal-drawer';
import { kVerticesPerItem } from './web-gl-buffers';
import type { GraphicsUtility, WebGlContextImpl } from './web-gl-context';
import { getWebGlContext } from './web-gl-context-access-impl';

/**
 * Points in the buffer for each item. The step given to the vertex stage has to be the inverse of
 * this number.
 */
export const kPointsPerItem1To1 = 1;
export const kPointsPerItem1ToN = 2;
/** Points with an x of their own: a whole chunk and the value behind it. Their corners can just be counted in 16 bits. */
export const kMaxNumClientXCoords = MAX_NUMBER_OF_ITEMS_PER_CHUNK + 1;
/** A stroke that leaves the lane is cut off this many half heights from its middle, so that long ones stay exact. */
export const kClipsPerViewPort = 2.0;

/**
 * Two triangles of three corners each.
 */
const kIndicesPerStroke = 6;

/**
 * Around the line between two points a rectangle, in pixels, with room for round and soft ends. Where the line is dense, how it
 * goes on at either point decides how it looks.
 */
const vertexStage = (stepX: number) => `
  attribute float xcoords;
  attribute float corner;
  attribute float yearlier;
  attribute float ybefore;
  attribute float yvalues;
  attribute float ynext;
  attribute float yafter;
  attribute float ylater;
  uniform mat4 transform;
  uniform vec2 halfSize;
  uniform float radius;
  uniform float spread;
  uniform float isDense;
  uniform float isPaired;
  uniform float lastItem;
  varying vec4 ends;
  varying vec2 columns;
  varying vec3 heights;
  varying float filled;

  const float itemWidth = ${stepX.toFixed(1)};

  bool isGap(float value) {
    return !(abs(value) < 3.0e38);
  }
  vec2 toPixels(float item, float value) {
    return (transform * vec4(item * itemWidth, value, 0.0, 1.0)).xy * halfSize;
  }
  /** Extremes of a run stand where it begins and where it ends: a line that only rises goes through both. */
  vec2 pointOf(float item, float value) {
    return toPixels(item + mod(item, 2.0) * spread, value);
  }
  float columnOf(float item) {
    float middle = isPaired > 0.0 ? floor(item / 2.0) * 2.0 + (1.0 + spread) / 2.0 : item;
    return floor(toPixels(middle, 0.0).x + halfSize.x + ${kOnBorder});
  }
  /** The height of an item, or the other one where there is no item. */
  float heightOf(float item, float value, float other) {
    return item < -0.5 || item > lastItem + 0.5 || isGap(value) ? other : toPixels(0.0, value).y;
  }
  float turnBack(float way, float wayBeside) {
    return way * wayBeside < 0.0 ? min(abs(way), abs(wayBeside)) : 0.0;
  }

  void main() {
    if (isGap(yvalues)) {
      gl_Position = vec4(2.0, 2.0, 0.0, 1.0);
      return;
    }
    float item = xcoords / itemWidth;
    vec2 start = pointOf(item, yvalues);
    vec2 end = isGap(ynext) ? start : pointOf(item + 1.0, ynext);
    vec2 way = end - start;
    heights = vec3(start.y, start.y, end.y);
    filled = 0.0;
    if (isDense > 0.0) {
      columns = vec2(columnOf(item), columnOf(item + 1.0));
      float before = heightOf(item - 1.0, ybefore, start.y);
      float earlier = heightOf(item - 2.0, yearlier, before);
      float after = heightOf(item + 2.0, yafter, end.y);
      float later = heightOf(item + 3.0, ylater, after);
      float side = way.y < 0.0 ? -1.0 : 1.0;
      float turn = max(turnBack(way.y, start.y - before), turnBack(way.y, after - end.y));
      // A way that does not go on beyond its ends is a jump.
      float beyond = max(0.0, side * start.y - min(side * before, side * earlier))
        + max(0.0, max(side * after, side * later) - side * end.y);
      filled = step(${kLeastTurn.toFixed(1)}, max(turn, abs(way.y) - beyond));
      if (columns.x != columns.y) {
        // The way to a column belongs to it, but for heights that the one before reaches anyway.
        float reached = side * start.y;
        if (columnOf(item - 1.0) == columns.x) reached = max(reached, side * before);
        if (columnOf(item - 2.0) == columns.x) reached = max(reached, side * earlier);
        heights.y = side * min(reached, side * end.y);
      }
    }
    heights += halfSize.y;
    float limit = halfSize.y * ${kClipsPerViewPort.toFixed(1)};
    vec2 from = start;
    if (way.y != 0.0) {
      if (abs(start.y) > limit) from = start + way * clamp((sign(start.y) * limit - start.y) / way.y, 0.0, 1.0);
      if (abs(end.y) > limit) end = start + way * clamp((sign(end.y) * limit - start.y) / way.y, 0.0, 1.0);
    }
    ends = vec4(from + halfSize, end + halfSize);
    float span = distance(from, end);
    vec2 along = span > 0.0001 ? (end - from) / span : vec2(1.0, 0.0);
    vec2 across = vec2(-along.y, along.x);
    float reach = radius + 0.5;
    float side = mod(corner, 2.0) * 2.0 - 1.0;
    vec2 place = (corner > 1.5 ? end + along * reach : from - along * reach) + across * side * reach;
    if (filled > 0.0) {
      place.x = (corner > 1.5 ? columns.y + 1.0 + radius : columns.x - radius) - halfSize.x;
      place.y = side > 0.0 ? max(from.y, end.y) + reach : min(from.y, end.y) - reach;
    }
    gl_Position = vec4(place / halfSize, 0.0, 1.0);
  }`;

/**
 * Lines have soft borders. One that goes up and down within a pixel would look ragged so: of it, whole columns of pixels are
 * covered. `pixel-trace-drawer.ts` does the same without a graphics card.
 */
const kFragmentStage = `
  precision highp float;
  uniform vec3 traceColor;
  uniform vec2 origin;
  uniform float radius;
  varying vec4 ends;
  varying vec2 columns;
  varying vec3 heights;
  varying float filled;

  float coverColumn(vec2 pixel, float column, float from, float to) {
    float beside = abs(floor(pixel.x) - floor(column + 0.5));
    float reach = radius + 0.5;
    if (beside > 0.5 && reach - beside < ${kLeastSeen.toFixed(1)}) return 0.0;
    float beyond = max(0.0, max(min(from, to) - pixel.y, pixel.y - max(from, to)));
    return reach - length(vec2(beside, beyond));
  }

  void main() {
    // From the stroke's ends: places between the corners of its rectangle are not exact.
    vec2 pixel = gl_FragCoord.xy - origin;
    vec2 way = ends.zw - ends.xy;
    float along = clamp(dot(pixel - ends.xy, way) / max(dot(way, way), 1.0e-6), 0.0, 1.0);
    float covered = radius + 0.5 - distance(pixel, ends.xy + way * along);
    if (filled > 0.0) {
      float first = coverColumn(pixel, columns.x, heights.x, heights.x);
      covered = max(first, coverColumn(pixel, columns.y, heights.y, heights.z));
    }
    if (covered <= 0.0) discard;
    gl_FragColor = vec4(traceColor, min(covered, 1.0));
  }`;

/** Draws nothing without WebGL. Made again by itself when the context was lost. */
export class WebGlFormatBaseImpl implements WebGlFormatBase {
  /**
   * Both this and the constant attributes are missing until a context was there to make them, and
   * drawing is skipped until then.
   */
  shaderProgramInfo: ProgramInfo | undefined;
  constAttributesInfo: BufferInfo | undefined;
  /**
   * The context's generation for which the program was made. A different number there means that
   * program and buffers are void.
   */
  private generation: number | undefined;

  /**
   * The number of points per item must fit the step written into the vertex stage: x coordinates
   * are divided by the one here and by the other in the shader, which gives back the whole number
   * of the point.
   */
  constructor(
    readonly webGlContext: WebGlContextImpl,
    private readonly vertexStage: string,
    private readonly fragmentStage: string,
    private readonly utility: GraphicsUtility,
    private readonly pointsPerItem: number,
  ) {
    // A context that is merely lost at this moment does no lasting harm: setContextToUseProgram
    // tries again before each use.
    if (webGlContext.hasContext()) this.make();
    else console.warn('Traces will not be drawn: there is no WebGL context.');
  }

  /**
   * Cheap to call before every draw, because it returns at once while the generation is unchanged.
   * After a loss the context counts its generation up, and the next call makes program and buffers
   * again.
   */
  private make(): void {
    const { webGlContext, utility } = this;
    const gl = webGlContext.getContext();
    if (!gl || this.generation === webGlContext.generation) return;
    // Noted before the work starts, so that a program that cannot be built is tried once per
    // generation and not at every draw.
    this.generation = webGlContext.generation;
    this.shaderProgramInfo = utility.createProgramInfo(gl, [this.vertexStage, this.fragmentStage]);
    this.constAttributesInfo = utility.createBufferInfoFromArrays(gl, this.generateConstantAttributes());
  }

  /**
   * Everything about the strokes that does not depend on the samples, so one set serves all
   * chunks. Each point has four vertices in a row with the same x and the corners 0 to 3, matching
   * the buffers of values, where each value stands four times.
   */
  generateConstantAttributes() {
    const vertices = kMaxNumClientXCoords * kVerticesPerItem;
    const xcoords = new Float32Array(vertices);
    const corner = new Float32Array(vertices);
    for (let i = 0; i < vertices; i++) {
      // With two points per item, vertex 13 belongs to point 3, so its x is 1.5 and its corner 1.
      // The shader divides 1.5 by a step of 0.5 and has point 3 again.
      xcoords[i] = Math.floor(i / kVerticesPerItem) / this.pointsPerItem;
      corner[i] = i % kVerticesPerItem;
    }
    // One stroke fewer than points: the last point only ends the stroke before it, which reads its
    // value as `ynext`. The array keeps 16 bits of each index, so with a larger chunk size that
    // passes 65535 the strokes would wrap around to wrong vertices.
    const indices = new Uint16Array((kMaxNumClientXCoords - 1) * kIndicesPerStroke);
    for (let stroke = 0; stroke < kMaxNumClientXCoords - 1; stroke++) {
      const first = stroke * kVerticesPerItem;
      // Corners 0 and 1 lie on either side of the stroke's start, 2 and 3 of its end; the two
      // triangles share the edge from 1 to 2. Stroke 2 starts at vertex 8 and gets 8, 9, 10, 10,
      // 9, 11, stored from place 12 on.
      indices.set([first, first + 1, first + 2, first + 2, first + 1, first + 3], stroke * kIndicesPerStroke);
    }
    // The name `indices` matters: twgl makes an element buffer of it, and vertex attributes of the
    // others, by the names the shader uses.
    return { xcoords: { numComponents: 1, data: xcoords }, corner: { numComponents: 1, data: corner }, indices };
  }

  /**
   * To be called before a chunk's buffers and uniforms are set. The context has to be the one this
   * format was constructed with, since a program belongs to the context that made it.
   */
  setContextToUseProgram(context: unknown): void {
    // Comes first, as the program to switch to may have been lost with the context.
    this.make();
    const { shaderProgramInfo, constAttributesInfo } = this;
    if (!shaderProgramInfo || !constAttributesInfo) return;
    const webGlContext = context as WebGlContextImpl;
    // biome-ignore lint/correctness/useHookAtTopLevel: a program of the graphics card
    if (webGlContext.useProgram(shaderProgramInfo)) {
      // Needed just when the program changes. The chunks' buffers describe neither x, corners nor
      // indices, so these stay bound from one chunk to the next.
      webGlContext.setBuffersAndAttributes(shaderProgramInfo, constAttributesInfo);
    }
  }

  getProgramInfo(): ProgramInfo | undefined {
    return this.shaderProgramInfo;
  }

  /** One line through all of them. */
  drawItems(startItem: number, numberOfItems: number): void {
    // Missing while the context is lost, and then nothing is drawn.
    const gl = this.webGlContext.getContext();
    // A line through n points has n - 1 strokes: 10 items give 9 with one point each, and 19 with
    // two. A single point gives none, so whoever wants it seen must repeat it.
    const strokes = numberOfItems * this.pointsPerItem - 1;
    if (!gl || !this.shaderProgramInfo || strokes < 1) return;
    // The offset is in bytes, not in indices: item 100 with one point each starts at 100 · 6 · 2 =
    // 1200. Skipping indices leaves the vertex numbers as they are, so x coordinates still count
    // from the start of the chunk.
    const firstByte = startItem * this.pointsPerItem * kIndicesPerStroke * Uint16Array.BYTES_PER_ELEMENT;
    gl.drawElements(gl.TRIANGLES, strokes * kIndicesPerStroke, gl.UNSIGNED_SHORT, firstByte);
  }
}

/** One value for each item. Draws every level of detail. */
export class WebGl1To1Format extends WebGlFormatBaseImpl {
  /**
   * The step is 1, so the x coordinate is the place of the value in the buffer.
   */
  constructor(context: WebGlContextImpl, utility: GraphicsUtility) {
    super(context, vertexStage(1 / kPointsPerItem1To1), kFragmentStage, utility, kPointsPerItem1To1);
  }
}

/** Two values for each item, the second one half an item further. */
export class WebGlYRangeFormat extends WebGlFormatBaseImpl {
  /**
   * The step of 0.5 is written into the shader with one decimal, which is exact here. Four points
   * per item would not work this way, as 0.25 would become 0.3.
   */
  constructor(context: WebGlContextImpl, utility: GraphicsUtility) {
    super(context, vertexStage(1 / kPointsPerItem1ToN), kFragmentStage, utility, kPointsPerItem1ToN);
  }
}

/**
 * Both formats share the window's one context, so switching between them is noticed by its record
 * of the last program used.
 */
export class WebGlFactoryImpl implements WebGlFactory {
  createWebGlFormats(): WebGlFormatBase[] {
    // Makes the context if nobody has asked for it yet. Where WebGL is missing the formats are
    // still created, but each warns and draws nothing.
    const context = getWebGlContext();
    const utility = context.getGraphicsUtility();
    return [new WebGl1To1Format(context, utility), new WebGlYRangeFormat(context, utility)];
  }
}

/** To be called as a window starts, before anything is drawn. */
export const initWebGlFactory = (): (() => void) => setWebGlFactory(new WebGlFactoryImpl());
