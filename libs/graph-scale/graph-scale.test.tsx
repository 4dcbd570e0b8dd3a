// @vitest-environment jsdom
import { cleanup } from '@testing-library/react';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import { afterEach, expect, it } from 'vitest';
import { GraphScale, type GraphScaleProps, placeNumbers } from './graph-scale';
import { MajorIndicatorContainer } from './indicator';

afterEach(cleanup);

/**
 * The props are spread last, so a case can override each default, even the labels.
 */
function draw(props: Partial<GraphScaleProps>) {
  const { container } = renderInTheme(
    <GraphScale orientation="vertical" sizeInPixels={200} width={60} showLabels {...props} />,
  );
  const all = [...container.querySelectorAll<HTMLElement>('div')];
  const marks = all.filter(element => element.matches(`${MajorIndicatorContainer}`));
  // Marks are childless too, but they hold no text, which leaves only the numbers, from the high
  // end down.
  const numbers = all.filter(element => element.childElementCount === 0 && element.textContent);
  return { marks, numbers, texts: numbers.map(({ textContent }) => textContent) };
}

// The distance decides the step: 30 pixels at 10 per number have room for one label, so 5 units
// round up to a step of 10 and only 0 is marked; at 5 per number two fit, and 2.5 rounds up to 5.
// Negative texts need the true minus sign, not a hyphen.
it.each<[what: string, props: Partial<GraphScaleProps>, marks: number, texts: string[]]>([
  ['a range', { topValue: 1, bottomValue: -1 }, 5, ['1.0', '0.5', '0.0', '−0.5', '−1.0']],
  [
    'large values without their power of ten',
    { topValue: 4e6, bottomValue: 0 },
    9,
    '4.0 3.5 3.0 2.5 2.0 1.5 1.0 0.5 0.0'.split(' '),
  ],
  ['no range', { topValue: 1 }, 0, []],
  ['a short lane', { topValue: 5, bottomValue: 0, sizeInPixels: 30, closerIndicators: true }, 2, ['5', '0']],
  ['the same at the usual distance', { topValue: 5, bottomValue: 0, sizeInPixels: 30 }, 1, ['0']],
  [
    'every number where the outer marks stand on the borders',
    { topValue: 150, bottomValue: -150, sizeInPixels: 150 },
    7,
    ['150', '100', '50', '0', '−50', '−100', '−150'],
  ],
  ['marks alone', { topValue: 1, bottomValue: -1, showLabels: false }, 5, []],
  ['values too close for their decimals', { topValue: 1.000002, bottomValue: 1.000001 }, 6, []],
])('draws %s', (_what, props, marks, texts) => {
  const drawn = draw(props);
  expect([drawn.marks.length, drawn.texts]).toEqual([marks, texts]);
});

it('numbers at the borders stand inside, and the others make room', () => {
  const places = (length: number, marks: number) =>
    placeNumbers(
      Array.from({ length: marks }, (_, index) => ({ position: (index * length) / (marks - 1) })),
      length,
    );
  // The last number may start at 62 at most. The mark at 12 asks for 7 but gets 10, below its
  // neighbour; the one at 48 asks for 43 but gets 42, leaving room for two more.
  expect(places(72, 7)).toEqual([0, 10, 20, 31, 42, 52, 62]);
  expect(places(100, 3)).toEqual([0, 45, 90]);
  // Three numbers need 30 pixels, so they overlap evenly, 15 / 2 = 7.5 apart.
  expect(places(25, 3)).toEqual([0, 7.5, 15]);
});

it('numbers stand left of the marks, or over the data', () => {
  const range = { topValue: 5, bottomValue: 0 };
  const [beside] = draw(range).numbers;
  // One character counts as 1.5: at 6 pixels each, plus 4 of padding, that makes 13.
  expect(beside?.style).toMatchObject({ right: '7px', left: '', top: '0px', width: '13px' });
  const [over] = draw({ ...range, compact: true }).numbers;
  expect(over?.style).toMatchObject({ left: '60px', right: '', top: '0px', width: '13px' });
});
