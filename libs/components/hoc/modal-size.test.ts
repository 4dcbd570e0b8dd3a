/*
 * Checks the size and place of dialogs against a window of 1000 by 800. The first table asks
 * getModalSize alone, and the rest goes through getModalStyle, which builds on it and takes a
 * further buffer as an argument. Rows name just the lengths they are about, as toMatchObject
 * ignores the others.
 */
import { expect, test } from 'vitest';
import { getModalSize, getModalStyle, type ModalOptions, ModalType } from './modal-size';

const { FullScreen, Centered, Header, ResponsiveCentered } = ModalType;
const view = { w: 1000, h: 800 };

// The default buffer of 50 is taken off twice: 1000 - 100 = 900. A buffer of 600 would give -200,
// which is held at 0.
test.each<[ModalOptions, number, number]>([
  [{ type: FullScreen }, 900, 700],
  [{ type: FullScreen, modalBuffer: 25 }, 950, 750],
  [{ type: FullScreen, modalBuffer: 0 }, 1000, 800],
  [{ type: FullScreen, modalBuffer: 600 }, 0, 0],
  [{ type: Centered, width: 920, height: 300 }, 920, 300],
  [{ type: ResponsiveCentered, width: 400, height: 320 }, 0, 0],
])('%j is %i by %i', (options, w, h) => {
  expect(getModalSize(view, options)).toMatchObject({ w, h });
});

// In the first row 600 is less than the 900 available, so each side gets 50 + (900 - 600) / 2 =
// 200.
test.each<[ModalOptions, number, object]>([
  [{ type: FullScreen, maxWidth: 600 }, 50, { left: 200, right: 200, top: 50, width: 600 }],
  [{ type: FullScreen }, 25, { left: 25, top: 25, width: 900, height: 700 }],
  [{ type: Centered, width: 400, height: 200 }, 50, { left: 300, top: 300, width: 400, height: 200 }],
  [{ type: Centered, width: 1200, height: 900 }, 50, { left: 0, top: 0, width: 1000, height: 800 }],
  [{ type: Header, width: 400, height: 200 }, 25, { left: 300, top: 25 }],
  [{ type: ResponsiveCentered, width: 400, height: 320, heightRestriction: 'min' }, 50, { width: 400, minHeight: 320 }],
])('%j with a buffer of %i stands at %j', (options, buffer, expected) => {
  expect(getModalStyle(view, buffer, options)).toMatchObject(expected);
});

// A width of 0 counts as none. The keys are looked at because the rule must be absent.
test('a responsive dialog without a width takes it from its content', () => {
  const style = getModalStyle(view, 50, { type: ResponsiveCentered, width: 0, height: 100, heightRestriction: 'max' });
  expect(style).toMatchObject({ maxHeight: 100 });
  expect(Object.keys(style)).not.toContain('width');
});

// The bar's 28 pixels are kept free above and below: 800 - 56 = 744.
test('a high dialog ends below the menu bar', () => {
  const style = getModalStyle({ ...view, menuBarHeight: 28 }, 50, { type: Centered, width: 400, height: 900 });
  expect(style).toMatchObject({ top: 28, height: 744 });
});
