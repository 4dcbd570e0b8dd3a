/**
 * The rows of a list that scrolls. Short lists are drawn whole. Of long ones only the rows in sight exist, and the one that
 * has the keyboard focus.
 */
import { defaultRangeExtractor, useVirtualizer } from '@tanstack/react-virtual';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { Fragment, type ReactNode, useEffect, useState } from 'react';

const kDrawnWhole = 150;

interface VirtualRowsProps {
  count: number;
  /** Pixels. Every row is measured when it is drawn. */
  estimatedHeight: number;
  keyOf: (index: number) => string;
  renderRow: (index: number) => ReactNode;
  /** Scrolled to whenever it is another one. Nothing but the rows may then stand in the scroller. */
  rowInSight?: number;
  /** Held as state by its owner: it is only there after the first drawing. */
  scroller: HTMLElement | null;
}

export const VirtualRows = observer(function VirtualRows(props: VirtualRowsProps) {
  const { count, rowInSight = -1, scroller } = props;
  const isDrawnWhole = count <= kDrawnWhole;
  useEffect(() => {
    if (isDrawnWhole && rowInSight >= 0) scroller?.children[rowInSight]?.scrollIntoView?.({ block: 'nearest' });
  }, [isDrawnWhole, rowInSight, scroller]);
  if (!isDrawnWhole) return <RowsInSight {...props} />;
  return Array.from({ length: count }, (_, index) => (
    <Fragment key={props.keyOf(index)}>{props.renderRow(index)}</Fragment>
  ));
});

const RowsInSight = observer(function RowsInSight(props: VirtualRowsProps) {
  const { count, estimatedHeight, keyOf, renderRow, rowInSight = -1, scroller } = props;
  const [focusedRow, setFocusedRow] = useState<number>();
  const rows = useVirtualizer({
    count,
    getScrollElement: () => scroller,
    estimateSize: () => estimatedHeight,
    getItemKey: keyOf,
    overscan: 12,
    rangeExtractor(range) {
      const inSight = defaultRangeExtractor(range);
      if (focusedRow === undefined || focusedRow >= count || inSight.includes(focusedRow)) return inSight;
      return [...inSight, focusedRow].sort((a, b) => a - b);
    },
  });
  useEffect(() => {
    if (rowInSight >= 0 && rowInSight < count) rows.scrollToIndex(rowInSight);
  }, [rowInSight, scroller]);
  return (
    <Whole style={{ height: rows.getTotalSize() }} onBlur={() => setFocusedRow(undefined)}>
      {rows.getVirtualItems().map(({ key, index, start }) => (
        <Place
          key={key}
          data-index={index}
          ref={rows.measureElement}
          style={{ transform: `translateY(${start}px)` }}
          onFocus={() => setFocusedRow(index)}
        >
          {renderRow(index)}
        </Place>
      ))}
    </Whole>
  );
});

const Whole = styled.div`
  position: relative;
  flex: none;
  align-items: inherit;
  width: 100%;
`;

const Place = styled.div`
  position: absolute;
  top: 0;
  left: 0;
  display: flex;
  flex-direction: column;
  align-items: inherit;
  width: 100%;
`;
