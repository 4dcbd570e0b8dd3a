// @vitest-environment jsdom
import { cleanup, fireEvent, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { observable } from 'mobx';
import { useLayoutEffect, useRef, useState } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import { fakeLayout } from '../../testing/fake-layout';
import { renderInTheme } from '../../testing/render-in-theme';
import { FlatList } from './flat-list';
import { List } from './list';
import { ListButton } from './list-button';
import { getListGenericCellStyle, getListHeaderRowHeight, indentInPixelsForIndentType } from './list-metrics';
import type { ListDisplayOptions, ListItem } from './list-models';
import { ListButtonCell, ListRow } from './list-row';
import { VirtualRows } from './virtual-rows';

// Testing Library cleans up by itself only where afterEach is a global. Here it is imported, so
// without this line the trees of earlier tests could stay in the document and queries for a single
// element would find several.
afterEach(cleanup);

/**
 * React attaches refs before it runs layout effects, and those run before the browser paints. The
 * effect has no dependencies and runs once, so the mark is set only if innerRef already holds the
 * scrolling element after the first commit.
 */
function ScrolledList() {
  const scroller = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    if (scroller.current) scroller.current.dataset.isScrolled = '';
  }, []);
  return <List model={{ groups: [], collapsed: new Map(), onGroupClicked: () => undefined }} innerRef={scroller} />;
}

const item = (name: string, selected = false): ListItem => ({ id: name, name, selected });

// The click also moves the focus to the entry, which is where the Enter key then goes. Both ways
// of drawing an entry have to give the same counts. If a key handler and the browser's own click
// of a button both answered Enter, there would be 3 reports instead of 2.
test.each([true, false])('a choice by click and by Enter is reported once (as a button: %s)', async itemAsButton => {
  const onItemClicked = vi.fn();
  const closeAfterSelect = vi.fn();
  const model = { items: [item('Mean'), item('Count')], onItemClicked };
  renderInTheme(
    <FlatList
      model={model}
      itemAsButton={itemAsButton}
      closeAfterSelect={closeAfterSelect}
      itemAriaLabel="calculation"
    />,
  );
  await userEvent.click(screen.getByLabelText('calculation Count'));
  // Each call is recorded as its list of arguments: one call with the entry, and one call with no
  // arguments at all.
  expect([onItemClicked.mock.calls, closeAfterSelect.mock.calls]).toEqual([[[model.items[1]]], [[]]]);
  await userEvent.keyboard('{Enter}');
  // Enter reports the entry a second time, but closeAfterSelect stays at its one call from the
  // click.
  expect([onItemClicked.mock.calls.length, closeAfterSelect.mock.calls.length]).toEqual([2, 1]);
});

// Ticks are the default: with no options a list counts as a checklist, and only the basic type
// goes without. The entry is selected because the query counts checked boxes only.
test.each<[ListDisplayOptions | undefined, number]>([
  [undefined, 1],
  [{ type: 'checklist' }, 1],
  [{ type: 'basic' }, 0],
])('with the options %s there are %i tick boxes', (options, ticks) => {
  renderInTheme(<FlatList model={{ items: [item('Mean', true)], options, onItemClicked: () => undefined }} />);
  expect(screen.queryAllByRole('checkbox', { checked: true }).length).toBe(ticks);
});

test('groups open and close as their model says', async () => {
  // Observable, so that the list redraws when a group is toggled. Groups 1 and 2 have no entry in
  // the map, which reads as open.
  const collapsed = observable.map<number, boolean>([[0, true]]);
  const onItemClicked = vi.fn();
  const groups = [
    { name: 'One', items: [item('Amara')] },
    { name: 'Two', items: [] },
    { name: 'Three', items: [item('Hugo')] },
  ];
  const onGroupClicked = (index: number) => collapsed.set(index, !collapsed.get(index));
  const { container } = renderInTheme(<List model={{ groups, collapsed, onGroupClicked, onItemClicked }} />);
  expect(screen.queryByText('Amara')).toBeNull();
  // A header has the border when another header comes straight after it. One is closed and Two is
  // open but empty, so both have it. Three is the last group and has none.
  expect([...container.querySelectorAll('[data-has-border]')].map(({ textContent }) => textContent)).toEqual([
    'One',
    'Two',
  ]);
  // Enter on the header becomes a click, which turns entry 0 of the map from true to false. Only
  // then does Amara exist to be clicked.
  screen.getByRole('button', { name: 'One' }).focus();
  await userEvent.keyboard('{Enter}');
  await userEvent.click(screen.getByText('Amara'));
  expect(onItemClicked.mock.calls).toEqual([[groups[0].items[0], groups[0]]]);
});

test('the offset of a list can be put back before it is first drawn', () => {
  renderInTheme(<ScrolledList />);
  expect(document.querySelector('[data-is-scrolled]')).toBeTruthy();
});

function LongList({ scrollTo }: { scrollTo: HTMLElement['scrollTo'] }) {
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  // jsdom does no layout, so the element gets a scrollTo that can be watched and a height of 500
  // rows × 20 pixels = 10,000. This has to come before setScroller, which hands the element to the
  // rows.
  const attach = (element: HTMLElement | null) => {
    if (element) Object.defineProperties(element, { scrollTo: { value: scrollTo }, scrollHeight: { value: 10_000 } });
    setScroller(element);
  };
  // Keeps the first attach for good. A new function at every drawing would be called as a new ref,
  // set the state and cause another drawing, without end. The arrow is needed because useState
  // calls a function that it is given.
  const [ref] = useState(() => attach);
  // With 500 rows the list is over the limit of 150 for being drawn whole, so this goes through
  // the virtualizer.
  const rows = { count: 500, estimatedHeight: 20, keyOf: String, renderRow: String };
  return (
    <div ref={ref}>
      <VirtualRows {...rows} rowInSight={400} scroller={scroller} />
    </div>
  );
}

test('a long list begins at the row that is to be in sight', () => {
  const end = fakeLayout();
  const scrollTo = vi.fn();
  renderInTheme(<LongList scrollTo={scrollTo} />);
  // Row 400 starts at about 400 × 20 = 8000. The offset may be smaller by the height of the view,
  // since the row has only to come into sight.
  expect(scrollTo.mock.lastCall?.[0].top).toBeGreaterThan(7000);
  end();
});

test('a button in a row is not the row', async () => {
  const heard: string[] = [];
  renderInTheme(
    <ListRow onClick={() => heard.push('row')} aria-label="Row">
      <ListButtonCell content={<ListButton icon="vki-trash" title="Delete" onClick={() => heard.push('button')} />} />
    </ListRow>,
  );
  await userEvent.click(screen.getByRole('button', { name: 'Delete' }));
  await userEvent.keyboard('{Enter}');
  fireEvent.keyDown(screen.getByLabelText('Row'), { key: 'Enter' });
  // The click and the first Enter land on the button and must not reach the row as well. The last
  // key press is sent to the row itself, without moving the focus, and counts for the row.
  expect(heard).toEqual(['button', 'button', 'row']);
});

test('sizes', () => {
  expect(getListHeaderRowHeight('tall') - getListHeaderRowHeight()).toBe(15);
  expect(getListHeaderRowHeight(42)).toBe(42);
  // The cast gets an unknown type past the compiler; such a type gives no indent.
  expect(indentInPixelsForIndentType('other' as 'none')).toBe(0);
  expect(getListGenericCellStyle({ hAlign: 'center', flex: null })).toMatchObject({
    hAlign: 'center',
    flex: '1',
    minWidth: 0,
  });
});
