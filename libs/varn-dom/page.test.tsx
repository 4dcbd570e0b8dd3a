// @vitest-environment jsdom
import { render } from '@testing-library/react';
import { lightTheme } from 'app/theme/light-theme';
import { Canvas } from 'libs/varn-canvas/canvas';
import { makeCanvasFromElement, setCanvasFromElementFactory } from 'libs/varn-canvas/canvas-access';
import styled, { ThemeProvider } from 'libs/varn-styled-components';
import { MessageWrapper } from 'libs/varn-styled-components/message';
import { afterEach, expect, test, vi } from 'vitest';
import { lookupOrMeasureCharWithPixels } from './index';

// Spies sit on shared prototypes such as that of `Element`, so one left in place would change what
// a later test measures.
afterEach(() => vi.restoreAllMocks());

test('a canvas without an element remembers its size and draws nothing', () => {
  const canvas = new Canvas();
  expect(canvas.width).toBeUndefined();
  canvas.width = 300;
  canvas.clearRect(0, 0, 10, 10);
  expect([canvas.width, canvas.getContext('2d')]).toEqual([300, null]);
});

test('a canvas with an element has its size', () => {
  const element = document.createElement('canvas');
  // While this factory is set, canvases are made without an element and have no width. After
  // `restore` the earlier factory is back, and a width that is set reaches the element itself.
  const restore = setCanvasFromElementFactory(() => new Canvas());
  expect(makeCanvasFromElement(element).width).toBeUndefined();
  restore();
  makeCanvasFromElement(element).width = 120;
  expect(element.width).toBe(120);
});

test('a digit is measured once for each font size, and again when nothing could be measured', () => {
  const measured = vi.spyOn(Element.prototype, 'getBoundingClientRect');
  // jsdom lays nothing out, so the measured width is 0 and the default of 6 is returned without
  // being stored. Only for that reason can the same size be measured again below.
  expect(lookupOrMeasureCharWithPixels('10px')).toBe(6);
  measured.mockReturnValue({ width: 5.5 } as DOMRect);
  expect([lookupOrMeasureCharWithPixels('10px'), lookupOrMeasureCharWithPixels('10px')]).toEqual([5.5, 5.5]);
  // One call gave 0 and one gave 5.5; the third lookup found 5.5 in the map.
  expect(measured).toHaveBeenCalledTimes(2);
  expect(document.querySelector('span')).toBeNull();
});

test('styled elements read the theme', () => {
  const Scroller = styled.div`
    ${({ theme }) => theme.getNarrowThemedScrollbarCss()}
  `;
  const { container } = render(
    <ThemeProvider theme={lightTheme}>
      <MessageWrapper />
      <Scroller />
    </ThemeProvider>,
  );
  const [wrapper, scroller] = container.children;
  expect(getComputedStyle(wrapper).background).toBe(lightTheme.background);
  // The scrollbar is styled through a pseudo-element, which the computed style of the element
  // leaves out, so the text of the rules is searched instead.
  const rules = [...document.styleSheets].flatMap(sheet => [...sheet.cssRules].map(rule => rule.cssText)).join('\n');
  expect(rules).toContain(`.${scroller.classList[1]}::-webkit-scrollbar {`);
});
