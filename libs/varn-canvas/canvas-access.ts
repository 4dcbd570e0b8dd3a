import { Canvas } from './canvas';

type CanvasFactory = (element: HTMLCanvasElement) => Canvas;

let makeCanvas: CanvasFactory = element => new Canvas(element);

/** The one place where an element of the page becomes a `Canvas`. */
export const makeCanvasFromElement: CanvasFactory = element => makeCanvas(element);

/** Answers a function that puts the factory before back, and itself answers such a function. */
export function setCanvasFromElementFactory(factory: CanvasFactory): () => unknown {
  const before = makeCanvas;
  makeCanvas = factory;
  return () => setCanvasFromElementFactory(before);
}
