/**
 * Makes the faces of the interface known to the page: one family for each weight, such as "UIFontsemibold" and
 * "UIFontsemiboldItalic", "UIFont" with all of them by their numbers, and "UIFontnarrow" for tight columns. The browser
 * loads a file when text first needs it.
 */
import ranges from '@fontsource/ibm-plex-sans/unicode.json';

const files = import.meta.glob<string>(
  '../../../node_modules/@fontsource/ibm-plex-sans/files/ibm-plex-sans-{latin,latin-ext,greek}-{200,300,400,500,600,700}-{normal,italic}.woff2',
  { eager: true, query: '?url', import: 'default' },
);
const narrowFiles = import.meta.glob<string>(
  '../../../node_modules/@fontsource/ibm-plex-sans-condensed/files/ibm-plex-sans-condensed-{latin,latin-ext}-{400,500,600}-normal.woff2',
  { eager: true, query: '?url', import: 'default' },
);

const kFamiliesByWeight: Readonly<Record<string, readonly string[]>> = {
  200: ['extralight'],
  300: ['light'],
  400: ['regular'],
  500: ['medium'],
  600: ['semibold'],
  700: ['bold', 'black'],
};

const kForm = /-(latin|latin-ext|greek)-(\d+)-(normal|italic)\.woff2/;

function addFaces(): void {
  for (const [path, address] of Object.entries(files)) {
    const [, subset, weight, style] = kForm.exec(path) ?? [];
    for (const name of kFamiliesByWeight[weight]) {
      addFace(`UIFont${name}${style === 'italic' ? 'Italic' : ''}`, address, subset);
    }
    addFace('UIFont', address, subset, { weight, style });
  }
  for (const [path, address] of Object.entries(narrowFiles)) {
    const [, subset, weight] = kForm.exec(path) ?? [];
    addFace('UIFontnarrow', address, subset, { weight });
  }
}

function addFace(family: string, address: string, subset: string, descriptors: FontFaceDescriptors = {}): void {
  const unicodeRange = (ranges as Record<string, string>)[subset];
  document.fonts.add(new FontFace(family, `url(${address})`, { display: 'block', unicodeRange, ...descriptors }));
}

if (globalThis.document?.fonts && globalThis.FontFace) {
  addFaces();
  // Only dialogs need it, whose titles and buttons would be blank for a moment.
  requestIdleCallback(() => void document.fonts.load('1em UIFontsemibold'));
}
