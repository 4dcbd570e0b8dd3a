/** How those who draw WebGL by the processor call themselves. */
const kSoftwareRenderers = /swiftshader|llvmpipe|softpipe|software|basic render/i;

let known: boolean | undefined;

/** Whether WebGL is drawn by a graphics card, which stays so while the window is open. */
export function hasGraphicsCard(): boolean {
  known ??= findGraphicsCard();
  return known;
}

function findGraphicsCard(): boolean {
  const gl = document.createElement('canvas').getContext('webgl', { failIfMajorPerformanceCaveat: true });
  if (!gl) return false;
  const names = gl.getExtension('WEBGL_debug_renderer_info');
  const renderer = String(gl.getParameter(names ? names.UNMASKED_RENDERER_WEBGL : gl.RENDERER));
  gl.getExtension('WEBGL_lose_context')?.loseContext(); // browsers allow only a few contexts
  return !kSoftwareRenderers.test(renderer);
}
