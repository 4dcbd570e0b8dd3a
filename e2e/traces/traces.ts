/** Lanes with known samples, drawn as in the chart, and what tests and benchmarks ask of them. */
import '../kit/polyfill';
import 'libs/observable-extensions/mobx-settings';
import { Canvas } from 'libs/varn-canvas/canvas';
import { LanesDataImpl } from 'libs/varn-channels/data-driver/lanes-data';
import { PlainLanes, type PlainLanesOptions } from 'libs/varn-channels/data-driver/testing/plain-lanes';
import { runInAction } from 'mobx';
import {
  fillChannelSection,
  kEventTextureDataOffset,
  kEventTextureHeight,
  kEventTextureWidth,
} from 'services/chart/pane/components/events/event-texture';
import { EventsPainter } from 'services/chart/pane/components/events/events-painter';
import { PixelEventsPainter } from 'services/chart/pane/components/events/pixel-events-painter';
import { getWebGlContext, WebGlContextAccessImpl } from 'services/chart/pane/drawers/web-gl-context-access-impl';
import { initWebGlFactory } from 'services/chart/pane/drawers/web-gl-formats';

initWebGlFactory();

const kSignals = {
  zero: () => 0,
  half: () => 0.5,
  step: (sample: number) => (sample < 50 ? -0.5 : 0.5),
  /** Short ones of all widths. */
  pulses: (sample: number) => (sample % 997 < sample / 2000 + 1 ? 0.5 : -0.5),
  /** Single samples between gaps. */
  dots: (sample: number) => (sample % 500 === 250 ? 0.5 : Number.NaN),
  wave: (sample: number) => Math.sin(sample / 30) * 0.8,
  noise: (sample: number) => Math.sin(sample / 5000) * 0.5 + Math.sin(sample * sample) * 0.3,
};
export type SignalName = keyof typeof kSignals;
type Options = Omit<PlainLanesOptions, 'lanes'> & {
  lanes: SignalName[][];
  /** As on a graphics card, which software plays here. */
  withWebGl?: boolean;
};

const frame = () => new Promise(requestAnimationFrame);

class TracesPage {
  private lanes: PlainLanes | undefined;
  private data: LanesDataImpl | undefined;
  private readonly element = document.createElement('canvas');

  async open({ lanes, withWebGl = false, ...options }: Options): Promise<void> {
    this.data?.dispose();
    this.element.remove();
    document.body.append(this.element);
    this.lanes = new PlainLanes({ ...options, lanes: lanes.map(names => names.map(name => kSignals[name])) });
    this.data = new LanesDataImpl(this.lanes, new WebGlContextAccessImpl(() => withWebGl));
    this.data.init();
    this.data.initCanvas(this.data.makeLanesCanvas(new Canvas(this.element)));
    await this.settle();
  }

  async settle(): Promise<void> {
    for (let still = 0; still < 3; ) {
      await frame();
      still = this.data?.fetcher?.myFetchesInProgress || this.data?.anyLaneDirty() ? 0 : still + 1;
    }
  }

  show(leftEdge: number, ticksPerPixel: number): void {
    const { blocksView } = this.lanes as PlainLanes;
    runInAction(() => {
      blocksView.blockPixelMap.setTicksPerPixel(ticksPerPixel, blocksView.width);
      blocksView.leftEdgeVirtualPixel = leftEdge;
    });
  }
  redraw(): void {
    this.data?.fetchAndDraw();
  }

  /** From top to bottom, how much each pixel of a column is covered, from 0 to 255. */
  column(x: number): number[] {
    const image = this.element.getContext('2d')?.getImageData(x, 0, 1, this.element.height).data ?? [];
    return Array.from({ length: image.length / 4 }, (_, y) => image[y * 4 + 3] as number);
  }
  color(x: number, y: number): number[] {
    return [...(this.element.getContext('2d')?.getImageData(x, y, 1, 1).data ?? [])];
  }
  picture(): Uint8ClampedArray {
    const { width, height } = this.element;
    return (this.element.getContext('2d') as CanvasRenderingContext2D).getImageData(0, 0, width, height).data;
  }
  /** How many values of two pictures differ by more than a trace of rounding. */
  differences(a: Uint8ClampedArray, b: Uint8ClampedArray): number {
    return a.reduce((sum, value, i) => sum + (Math.abs(value - (b[i] as number)) > 3 ? 1 : 0), 0);
  }

  /** How much the coverage of a pixel differs, over those that are covered in one of the pictures. */
  meanDifference(a: Uint8ClampedArray, b: Uint8ClampedArray): number {
    let sum = 0;
    let covered = 0;
    for (let i = 3; i < a.length; i += 4) {
      const [first, second] = [a[i] as number, b[i] as number];
      if (first + second > 0) covered++;
      sum += Math.abs(first - second);
    }
    return sum / covered;
  }

  /** Two lanes of 40 pixels, the first with a full mark at column 20 and a weak one at 60. What a pixel of them looks like. */
  events(mouse: [number, number], xOffset: number, places: [number, number][], withWebGl: boolean): number[][] {
    const canvas = document.createElement('canvas');
    canvas.style.cssText = 'width: 100px; height: 80px';
    document.body.append(canvas);
    const bytes = new Uint8Array(kEventTextureWidth * kEventTextureHeight);
    bytes[kEventTextureDataOffset + 20] = 255;
    bytes[kEventTextureDataOffset + 60] = 128;
    const lane = (topPixel: number) => ({ topPixel, height: 40 });
    fillChannelSection(bytes, [lane(0), lane(40)], 100);
    const context = withWebGl ? null : canvas.getContext('2d');
    const painter = context ? new PixelEventsPainter(canvas, context, bytes) : EventsPainter.create(canvas, bytes);
    painter?.draw({ mouse, xOffset, stride: 100, themeId: 'DEFAULT' });
    if (context) return places.map(([x, y]) => [...context.getImageData(x, y, 1, 1).data]);
    const gl = canvas.getContext('webgl') as WebGLRenderingContext;
    return places.map(([x, y]) => {
      const pixel = new Uint8Array(4);
      gl.readPixels(x, 79 - y, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, pixel);
      return [...pixel];
    });
  }

  async loseContext(): Promise<void> {
    const context = getWebGlContext();
    const loss = context.getContext()?.getExtension('WEBGL_lose_context');
    loss?.loseContext();
    await frame();
    this.redraw(); // must not fail meanwhile
    await frame();
    const restored = new Promise<void>(resolve => context.onRestored(resolve));
    loss?.restoreContext();
    await restored;
  }

  /** Milliseconds from frame to frame, and those that the script took for each. */
  async frames(count: number, step: 'scroll' | 'zoom'): Promise<{ frames: number[]; script: number[] }> {
    const frames: number[] = [];
    const script: number[] = [];
    let last = (await frame()) as number;
    for (let i = 0; i < count; i++) {
      const start = performance.now();
      this.show(step === 'scroll' ? 200 + i * 7 : 0, step === 'scroll' ? 100 : 100 * 1.01 ** i);
      script.push(performance.now() - start);
      const now = (await frame()) as number;
      frames.push(now - last);
      last = now;
    }
    return { frames, script };
  }
}

export type { TracesPage };

Object.assign(window, { traces: new TracesPage() });
