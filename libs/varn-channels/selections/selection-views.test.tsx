// @vitest-environment jsdom
import { cleanup, fireEvent, screen } from '@testing-library/react';
import { makeTickPosition } from 'libs/chart-dataset/types';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import type { ComponentProps } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { LanesSelection } from './lanes-selection';
import { limitOffsetToBeVisible } from './selection-unit-conversion-popup';

// Without this, labels of earlier renders would stay in the document, and a search for "250 ms"
// could find several.
afterEach(cleanup);

/** Lanes of 100 pixels with a border, over 1000 pixels that begin at a tick; a tick is a pixel and a millisecond. */
function draw(from: number, to: number, channels: string[], more = {}, leftEdge = 0) {
  const lanes = partialImpl<ComponentProps<typeof LanesSelection>['lanes']>({
    widthPixels: 1000,
    blocksView: {
      width: 1000,
      // The block index is ignored, as all ticks here lie in block 0. The left edge acts as
      // scrolling: tick 100 with an edge of 200 is at pixel -100.
      tickPosToClientPix: ({ offsetInBlock }: { offsetInBlock: number }) => offsetInBlock - leftEdge,
    },
    lanes: [0, 1, 2, 3].map(index => ({
      descriptorId: String(index),
      internalTopPixel: index * 100 + 1,
      internalDataHeight: 98,
    })),
    dataset: { blockLengths: [9000], dataAccess: { secsPerTick: () => 0.001 } },
    selection: {
      leftTickPos: makeTickPosition(0, from),
      rightTickPos: makeTickPosition(0, to),
      channelsInSelection: channels.map(id => ({ id })),
    },
    ...more,
  });
  const { container } = renderInTheme(<LanesSelection lanes={lanes} />);
  // The container is drawn even without a selection, so the stretch is its first child, or null.
  // In that case the four empty styles are trimmed to an empty place.
  const stretch = container.firstElementChild?.firstElementChild as HTMLElement | null;
  const { left = '', width = '', top = '', height = '' } = stretch?.style ?? {};
  return { place: [left, width, top, height].join(' ').trim(), text: container.textContent };
}

// Lanes 1 and 3 span 101 to 399, which takes in lane 2 between them. The label needs 6 pixels for
// each character and 10 for padding: "250 ms" takes 46, so it is left out when an edge of 310
// leaves only 40 in view. Channel 7 matches no lane, so there is no height and nothing is drawn.
it.each<[what: string, ...Parameters<typeof draw>, place: string, text: string]>([
  ['from its first lane to its last', 100, 350, ['1', '3'], {}, 0, '100px 250px 101px 298px', '250 ms'],
  ['longer ones with seconds', 0, 2200, ['0'], {}, 0, '0px 2200px 1px 98px', '2.200 s'],
  ['at least a pixel wide', 100, 100, ['0'], {}, 0, '100px 1px 1px 98px', ''],
  ['also where it begins left of the view', 100, 350, ['0'], {}, 200, '-100px 250px 1px 98px', '250 ms'],
  ['without its duration where little of it is in view', 100, 350, ['0'], {}, 310, '-210px 250px 1px 98px', ''],
  ['not left of the view', 100, 150, ['0'], {}, 200, '', ''],
  ['nor right of it', 1100, 1150, ['0'], {}, 0, '', ''],
  ['nor without lanes', 100, 150, ['7'], {}, 0, '', ''],
  ['nor when there is none', 0, 0, [], { selection: undefined }, 0, '', ''],
])('a selection is drawn %s', (_what, from, to, channels, more, leftEdge, place, text) => {
  expect(draw(from, to, channels, more, leftEdge)).toEqual({ place, text });
});

// The middle is counted from the left edge of the selection, not of the view. Scrolled by 200, the
// selection begins at -100 and its visible part is centred at 75, hence 175. From 900 only 100
// pixels are in view, hence 50.
it.each([
  [100, 0, '125px'],
  [100, 200, '175px'], // of 250 pixels, the last 150 are in view
  [900, 0, '50px'],
])('its duration stands in the middle of what is in view (from %d, scrolled by %d)', (from, leftEdge, middle) => {
  draw(from, from + 250, ['0'], {}, leftEdge);
  expect(screen.getByText('250 ms').style.left).toBe(middle);
});

it('offers its value for a conversion of units, where lanes do so', () => {
  const unitConversionPopup = { value: '1.25 mV', onSetPoint1: vi.fn(), onSetPoint2: vi.fn() };
  // The setter does nothing but has to be a function, since that is how lanes with this feature
  // are recognised.
  draw(100, 350, ['0'], { unitConversionPopup, setUnitConversionCallbacks: () => {} });
  expect(screen.getByText('1.25 mV')).toBeTruthy();
  fireEvent.click(screen.getByText('Set point 2'));
  expect([unitConversionPopup.onSetPoint1.mock.calls, unitConversionPopup.onSetPoint2.mock.calls]).toEqual([[], [[]]]);
});

// Right of a selection, no shift is needed while there is room; left of it, the least offset is
// 10, which keeps the gap between box and selection.
it.each([
  [true, 100, 200, 0],
  [true, 800, 950, 136],
  [false, 600, 700, 10],
  [false, 50, 700, 156],
])('the popup stays in the lanes (right: %s, %d to %d)', (alignRight, selectionLeft, selectionRight, offset) => {
  const channels = { widthPixels: 1000 };
  expect(limitOffsetToBeVisible({ channels, alignRight, selectionLeft, selectionRight })).toBe(offset);
});
