import { getThemeFromId } from 'app/theme/active-theme';
import {
  type BufferInfo,
  createBufferInfoFromArrays,
  createProgramInfo,
  drawBufferInfo,
  type ProgramInfo,
  resizeCanvasToDisplaySize,
  setBuffersAndAttributes,
  setUniforms,
} from 'twgl.js';
import { kEventsVertexStage, makeEventsFragmentStage } from './event-shaders';
import {
  kEventTextureChannelSection,
  kEventTextureDataOffset,
  kEventTextureDataSection,
  kEventTextureHeight,
  kEventTextureWidth,
} from './event-texture';

export interface EventsFrame {
  mouse: readonly [x: number, y: number];
  /** Pixels scrolled since the events in the texture were asked for. */
  xOffset: number;
  stride: number;
  themeId: string;
}

/** Draws the marks of all lanes at once, from the bytes given to it. */
export interface PaintsEvents {
  uploadChannelSection(): void;
  uploadDataSection(): void;
  /** The canvas keeps its picture, so the same frame is drawn only once. */
  draw(frame: EventsFrame): void;
  dispose(): void;
}

const kThemeIds = ['DEFAULT', 'LIGHT'];

/** By the graphics card, each pixel by itself. */
export class EventsPainter implements PaintsEvents {
  private readonly texture: WebGLTexture;
  private readonly programs: Map<string, ProgramInfo>;
  private readonly quad: BufferInfo;
  private lastFrame = '';

  /** Nothing when the computer cannot draw them; the console says why. */
  static create(canvas: HTMLCanvasElement, bytes: Uint8Array): EventsPainter | undefined {
    const gl = canvas.getContext('webgl', { antialias: false, depth: false });
    if (!gl) {
      console.warn('Unable to access gl context');
      return undefined;
    }
    const texture = gl.createTexture();
    if (!texture) {
      console.warn('Unable to create gl texture');
      return undefined;
    }
    return new EventsPainter(gl, texture, bytes);
  }

  private constructor(
    private readonly gl: WebGLRenderingContext,
    texture: WebGLTexture,
    private readonly bytes: Uint8Array,
  ) {
    this.texture = texture;
    gl.bindTexture(gl.TEXTURE_2D, texture);
    gl.pixelStorei(gl.UNPACK_ALIGNMENT, 1);
    const size = [kEventTextureWidth, kEventTextureHeight] as const;
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.LUMINANCE, ...size, 0, gl.LUMINANCE, gl.UNSIGNED_BYTE, bytes);
    for (const filter of [gl.TEXTURE_MIN_FILTER, gl.TEXTURE_MAG_FILTER])
      gl.texParameteri(gl.TEXTURE_2D, filter, gl.NEAREST);
    for (const wrap of [gl.TEXTURE_WRAP_S, gl.TEXTURE_WRAP_T]) {
      gl.texParameteri(gl.TEXTURE_2D, wrap, gl.CLAMP_TO_EDGE);
    }
    this.programs = new Map(
      kThemeIds.map(id => {
        const { eventMarkerColor, eventMarkerFocusColor } = getThemeFromId(id);
        const fragmentStage = makeEventsFragmentStage(eventMarkerColor, eventMarkerFocusColor);
        return [id, createProgramInfo(gl, [kEventsVertexStage, fragmentStage])];
      }),
    );
    this.quad = createBufferInfoFromArrays(gl, {
      position: { numComponents: 2, data: [-1, -1, 1, -1, -1, 1, -1, 1, 1, -1, 1, 1] },
      texcoord: { numComponents: 2, data: [0, 1, 1, 1, 0, 0, 0, 0, 1, 1, 1, 0] },
    });
  }

  uploadChannelSection(): void {
    this.upload(0, kEventTextureChannelSection, this.bytes.subarray(0, kEventTextureDataOffset));
  }
  uploadDataSection(): void {
    this.upload(kEventTextureChannelSection, kEventTextureDataSection, this.bytes.subarray(kEventTextureDataOffset));
  }
  private upload(firstRow: number, rows: number, bytes: Uint8Array): void {
    const { gl } = this;
    gl.bindTexture(gl.TEXTURE_2D, this.texture);
    gl.texSubImage2D(gl.TEXTURE_2D, 0, 0, firstRow, kEventTextureWidth, rows, gl.LUMINANCE, gl.UNSIGNED_BYTE, bytes);
    this.lastFrame = '';
  }

  draw({ mouse, xOffset, stride, themeId }: EventsFrame): void {
    const { gl } = this;
    const canvas = gl.canvas as HTMLCanvasElement;
    const isResized = resizeCanvasToDisplaySize(canvas);
    const frame = [...mouse, xOffset, stride, themeId].join();
    if (!isResized && frame === this.lastFrame) return;
    this.lastFrame = frame;
    const program = this.programs.get(themeId) ?? this.programs.get('DEFAULT');
    if (!program) return;
    gl.viewport(0, 0, canvas.width, canvas.height);
    // biome-ignore lint/correctness/useHookAtTopLevel: a program of the graphics card
    gl.useProgram(program.program);
    setBuffersAndAttributes(gl, program, this.quad);
    const resolution = [canvas.width, canvas.height];
    setUniforms(program, { resolution, mouse, xOffset, stride, eventTex: this.texture });
    drawBufferInfo(gl, this.quad);
  }

  /** Browsers allow only a few contexts, and take them back late. */
  dispose(): void {
    this.gl.getExtension('WEBGL_lose_context')?.loseContext();
  }
}
