/** More than most graphics cards hold. */
const kTextures = 200;
const kTextureWidth = 4096; // pixels, of four bytes each
const kHeldFor = 5000; // milliseconds

/** Fills the graphics memory for a while, so that others who use it lose theirs or have to wait. */
export function thrashWebGLMemory(): void {
  const gl = document.createElement('canvas').getContext('webgl');
  if (!gl) {
    console.warn('There is no WebGL whose memory could be filled.');
    return;
  }
  const pixels = new Uint8Array(4 * kTextureWidth ** 2).fill(127);
  let count = 0;
  while (count < kTextures && gl.getError() === gl.NO_ERROR) {
    gl.bindTexture(gl.TEXTURE_2D, gl.createTexture());
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, kTextureWidth, kTextureWidth, 0, gl.RGBA, gl.UNSIGNED_BYTE, pixels);
    count++;
  }
  console.log(`${count} textures of ${pixels.length / 2 ** 20} MB fill the graphics memory.`);
  setTimeout(() => gl.getExtension('WEBGL_lose_context')?.loseContext(), kHeldFor);
}
