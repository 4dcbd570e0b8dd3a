/**
 * The way from the chunk caches to what draws them. Drawing stands above this library: each window that draws gives its
 * factory here as it starts.
 */

/** Draws items as a line; `context` and the program's description are the drawing code's own. */
export interface WebGlFormatBase {
  setContextToUseProgram(context: unknown): void;
  getProgramInfo(): unknown;
  drawItems(startItem: number, numberOfItems: number): void;
}

export interface WebGlFactory {
  /** First the format with one value for each item, which draws every level. */
  createWebGlFormats(): WebGlFormatBase[];
}

let installed: WebGlFactory | undefined;

export const getWebGlFactory = (): WebGlFactory | undefined => installed;

/** The returned function brings the one before back. */
export function setWebGlFactory(factory: WebGlFactory): () => void {
  const before = installed;
  installed = factory;
  return () => {
    installed = before;
  };
}
