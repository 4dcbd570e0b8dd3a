/*
 * Draws the icons and stores each one as an SVG and as PNG pictures in fixed sizes. The program's
 * own drawing is read from a file, while those of the file types are put together from a sheet and
 * a sign. All go through one page of a headless browser, whose screenshots become the pictures.
 */
import fs from 'node:fs';
import path from 'node:path';
import puppeteer from 'puppeteer-core';
import { fileTypes, mimeTypeOf } from './file-types.mjs';

const sizes = [16, 24, 32, 48, 64, 128, 256, 512];

/** A sheet of paper with the sign of its type. */
function drawSheet({ sign, colour }, root) {
  const file = path.join(root, 'node_modules', '@tabler', 'icons', 'icons', 'outline', `${sign}.svg`);
  // Only the bare paths are taken, so that colour and line width come from the group around them
  // below.
  const paths = fs.readFileSync(file, 'utf8').match(/<path d=.*?\/>/gs) ?? [];
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24" stroke-linecap="round" stroke-linejoin="round">
  <path fill="#fff" stroke="#8b95a1" stroke-width=".8" d="M5.5 1.5h9l5 5v14.5a1.5 1.5 0 0 1 -1.5 1.5h-12.5a1.5 1.5 0 0 1 -1.5 -1.5v-18a1.5 1.5 0 0 1 1.5 -1.5z"/>
  <path fill="#dfe4ea" stroke="#8b95a1" stroke-width=".8" d="M14.5 1.5v3.5a1.5 1.5 0 0 0 1.5 1.5h3.5z"/>
  <g transform="translate(5.75 8.75) scale(.5)" fill="none" stroke="${colour}" stroke-width="2.6">${paths.join('')}</g>
</svg>
`;
}

/** Writes the icons of the program and its files into a folder of the icon theme, as drawings and in the usual sizes. */
export async function writeIcons(root, theme, browserProgram) {
  // A slash cannot stand in a file name: application/x-vtxproj becomes application-x-vtxproj.
  const icons = [
    { place: 'apps', name: 'varnel-tarvix', svg: fs.readFileSync(path.join(root, 'app', 'icon.svg'), 'utf8') },
    ...fileTypes.map(type => ({
      place: 'mimetypes',
      name: mimeTypeOf(type).replace('/', '-'),
      svg: drawSheet(type, root),
    })),
  ];
  // Chromium refuses to start as root with its sandbox on. Windows has no getuid, hence the
  // optional call.
  const browser = await puppeteer.launch({
    executablePath: browserProgram,
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
  });
  try {
    const page = await browser.newPage();
    for (const { place, name, svg } of icons) {
      write(path.join(theme, 'scalable', place, `${name}.svg`), svg);
      for (const size of sizes) {
        // The drawing is as wide as the window, so a window of 48 by 48 gives a picture of 48
        // pixels.
        await page.setViewport({ width: size, height: size });
        await page.setContent(`<style>body { margin: 0 } svg { display: block; width: 100vw }</style>${svg}`);
        write(
          path.join(theme, `${size}x${size}`, place, `${name}.png`),
          await page.screenshot({ omitBackground: true }),
        );
      }
    }
  } finally {
    await browser.close();
  }
}

function write(file, content) {
  fs.mkdirSync(path.dirname(file), { recursive: true });
  fs.writeFileSync(file, content);
}
