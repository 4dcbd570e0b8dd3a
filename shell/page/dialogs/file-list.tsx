/*
 * Draws the model's rows as a listbox with a sortable header and turns clicks and keys into calls
 * on the model, which holds the selection, the current entry and the order. The focus stays on the
 * list itself, and aria-activedescendant names the current row, because rows come and go while
 * scrolling. Letters typed in quick succession gather into one text, which either looks for an
 * entry or, if it begins a path, goes to the path bar.
 */
import { useVirtualizer } from '@tanstack/react-virtual';
import { niceFileSize } from 'libs/utility/nice-file-size';
import { observer } from 'mobx-react-lite';
import { useEffect, useRef, useState } from 'react';
import type { Entry } from 'shell/host/host';
import { Icon } from 'shell/page/icons';
import { css, keyframes, styled } from 'styled-components';
import type { FileDialogModel, SortKey } from './file-dialog-model';

/**
 * Rows are not measured: the virtualizer, the page step and the height in Row all rely on this
 * number.
 */
const rowHeight = 24;
/** Letters typed within this time belong to one word. */
const typingPauseMs = 800;
/**
 * The keys also serve as data-column, by which columnWidths finds its cells, and their order has
 * to match that in Cells.
 */
const columns: readonly [SortKey, string][] = [
  ['name', 'Name'],
  ['size', 'Size'],
  ['modified', 'Modified'],
];

/** The entries of the shown folder. Only the rows in sight are drawn, since folders may hold thousands. */
export const FileList = observer(function FileList({
  model,
  onTypePath,
}: {
  model: FileDialogModel;
  onTypePath(text: string): void;
}) {
  const { rows, current, selected, order } = model;
  const list = useRef<HTMLDivElement>(null);
  const typing = useRef({ text: '', at: 0 });
  // It keeps the time zone that the computer has now: the next dialog may need another one.
  const [dates] = useState(() => new Intl.DateTimeFormat(undefined, { dateStyle: 'medium', timeStyle: 'short' }));
  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => list.current,
    estimateSize: () => rowHeight,
    overscan: 8,
  });
  // Found anew by name on each drawing, so it follows sorting and filtering; -1 when the current
  // entry is not among the rows.
  const currentIndex = rows.findIndex(row => row.name === current);

  useEffect(() => {
    // When saving, the name field takes the focus instead.
    if (!model.isSaving) list.current?.focus();
  }, [model]);
  // The folder is among the dependencies because the current row may have the same index in the
  // next folder.
  useEffect(() => {
    if (currentIndex >= 0) virtualizer.scrollToIndex(currentIndex);
    else list.current?.scrollTo({ top: 0 });
  }, [currentIndex, model.folder, virtualizer]);

  const type = (letter: string, time: number) => {
    // The pause counts from the last letter: r at 1000 and a at 1500 give ra, and b at 2400 begins
    // anew, as 900 > 800.
    const isNew = time - typing.current.at > typingPauseMs;
    const text = isNew ? letter : typing.current.text + letter;
    typing.current = { text, at: time };
    // The whole text has to match, so / opens a path only as the first letter. Where the separator
    // is a backslash, c first looks for an entry, and a colon soon after makes it c: and opens the
    // path.
    const opensPath = /^[/~]$/.test(text) || (model.path.sep === '\\' && /^(\\|[a-z]:)$/i.test(text));
    if (opensPath) onTypePath(text);
    else model.findByStart(text);
  };

  const onKeyDown = (event: React.KeyboardEvent) => {
    // Left to the dialog, which goes up a folder on Alt+ArrowUp.
    if (event.altKey) return;
    const how = event.shiftKey ? 'upTo' : 'alone';
    // One row less than fits, so that a row stays in sight: a height of 400 gives 16 - 1 = 15. A
    // very low list still moves by 1.
    const page = Math.max(1, Math.floor((list.current?.clientHeight ?? 0) / rowHeight) - 1);
    // Home and End step by the whole length, which can lead beyond the rows, so model.move has to
    // stop at the ends.
    const steps = {
      ArrowDown: 1,
      ArrowUp: -1,
      PageDown: page,
      PageUp: -page,
      Home: -rows.length,
      End: rows.length,
    }[event.key];
    const withCtrl = event.ctrlKey || event.metaKey;
    if (steps !== undefined) model.move(steps, how);
    else if (event.key === 'Enter') void model.accept('list');
    else if (event.key === 'Backspace') void model.goUp();
    else if (withCtrl && event.key.toLowerCase() === 'a') model.selectAll();
    else if (event.key.length === 1 && !withCtrl) type(event.key, event.timeStamp);
    else return;
    // Keeps the arrows and the space bar from scrolling the list as well. Keys not handled here,
    // such as Ctrl+L, pass on to the dialog.
    event.preventDefault();
  };

  return (
    <>
      <Header>
        {columns.map(([key, title]) => (
          <HeaderCell key={key} type="button" tabIndex={-1} data-column={key} onClick={() => model.sortBy(key)}>
            {title}
            {order.by === key && <Icon name={order.descending ? 'chevronDown' : 'chevronUp'} size={12} />}
          </HeaderCell>
        ))}
      </Header>
      <Body>
        <List
          ref={list}
          role="listbox"
          aria-label="Files"
          aria-multiselectable={model.request.multiple && !model.isSaving}
          aria-activedescendant={currentIndex >= 0 ? `shell-file-${currentIndex}` : undefined}
          aria-busy={model.isReading}
          tabIndex={0}
          onKeyDown={onKeyDown}
        >
          <div style={{ height: virtualizer.getTotalSize(), position: 'relative' }}>
            {virtualizer.getVirtualItems().map(({ index, start }) => {
              const entry = rows[index];
              if (!entry) return null;
              return (
                <Row
                  key={entry.name}
                  id={`shell-file-${index}`}
                  role="option"
                  aria-selected={selected.has(entry.name)}
                  aria-posinset={index + 1}
                  aria-setsize={rows.length}
                  data-kind={entry.kind}
                  data-current={index === currentIndex || undefined}
                  style={{ top: start }}
                  onClick={event => model.select(entry.name, clickMode(event))}
                  onDoubleClick={() => void model.accept('list')}
                >
                  <Cells entry={entry} dates={dates} />
                </Row>
              );
            })}
          </div>
        </List>
        {rows.length === 0 && (
          <Nothing role="status">
            {model.isReading ? <Late>Reading the folder…</Late> : (model.folderTrouble ?? nothingText(model))}
          </Nothing>
        )}
      </Body>
    </>
  );
});

/**
 * Shift wins when Ctrl is held too.
 */
function clickMode(event: React.MouseEvent): 'alone' | 'also' | 'upTo' {
  if (event.shiftKey) return 'upTo';
  return event.ctrlKey || event.metaKey ? 'also' : 'alone';
}

function nothingText(model: FileDialogModel): string {
  if (model.folder === undefined) return '';
  return model.entries.length > 0 ? 'No files of the chosen type are here.' : 'This folder is empty.';
}

function Cells({ entry, dates }: { entry: Entry; dates: Intl.DateTimeFormat }) {
  // A folder's size stays blank even if the entry has one. A file of size 0 still shows it, as
  // only undefined is left out.
  const isFolder = entry.kind === 'folder';
  return (
    <>
      <NameCell title={entry.name}>
        <Icon name={isFolder ? 'folder' : 'file'} />
        <span>{entry.name}</span>
      </NameCell>
      <Cell aria-hidden data-column="size">
        {!isFolder && entry.size !== undefined && niceFileSize(entry.size)}
      </Cell>
      <Cell aria-hidden data-column="modified">
        {entry.modified !== undefined && dates.format(entry.modified)}
      </Cell>
    </>
  );
}

const Header = styled.div`
  flex: none;
  display: flex;
  height: 24px;
  background: var(--backgroundColor-3);
`;

/** Of the header's cells and of those below them. */
const columnWidths = css`
  &[data-column='size'] {
    width: 90px;
  }
  &[data-column='modified'] {
    width: 160px;
  }
  @container (max-width: 560px) {
    &[data-column='modified'] {
      display: none;
    }
  }
`;

const HeaderCell = styled.button`
  display: flex;
  align-items: center;
  gap: 4px;
  margin: 0;
  padding: 0 8px;
  border: 0;
  background: none;
  color: var(--textColor-2);
  font: 500 11px / 1 var(--font);
  &:hover {
    color: var(--textColor-4);
  }
  &[data-column='name'] {
    flex: 1;
  }
  &[data-column='size'] {
    justify-content: flex-end;
  }
  ${columnWidths}
`;

const Body = styled.div`
  flex: 1;
  min-height: 0;
  position: relative;
`;

const List = styled.div`
  height: 100%;
  position: relative;
  overflow: hidden auto;
  scrollbar-width: thin;
  scrollbar-color: var(--scrollbarThumb) transparent;
  background: var(--listItemBackgroundColor);
  outline: 0;
  /* Most folders answer long before this shows. */
  &[aria-busy='true'] {
    opacity: 0.6;
    cursor: progress;
    transition: opacity var(--fade) 200ms;
  }
`;

const Nothing = styled.div`
  position: absolute;
  inset: 0 0 auto;
  padding: 24px;
  line-height: 1.45;
  color: var(--textColor-1);
  overflow-wrap: anywhere;
`;

/**
 * With step-end the text stays hidden for the whole 200ms and then appears at once, so a folder
 * read sooner shows no flicker.
 */
const appear = keyframes`
  from { visibility: hidden; }
`;

const Late = styled.span`
  animation: ${appear} 200ms step-end;
`;

/**
 * Placed by the top that the virtualizer computes. data-current is left off instead of being
 * false, because the selector below matches the attribute whatever its value.
 */
const Row = styled.div`
  position: absolute;
  left: 0;
  right: 0;
  display: flex;
  align-items: center;
  height: ${rowHeight}px;
  &:hover {
    background: var(--backgroundColor-5);
  }
  &[aria-selected='true'] {
    background: var(--listHighlightColor);
    color: var(--textColor-4);
  }
  ${List}:focus-visible &[data-current] {
    box-shadow: inset 0 0 0 1px var(--focusColor);
  }
`;

const Cell = styled.span`
  flex: none;
  padding: 0 8px;
  font-size: 12px;
  font-variant-numeric: tabular-nums;
  white-space: nowrap;
  color: var(--textColor-1);
  [aria-selected='true'] & {
    color: inherit;
  }
  &[data-column='size'] {
    text-align: right;
  }
  ${columnWidths}
`;

/**
 * Without min-width: 0 a long name would push the other cells aside instead of ending in an
 * ellipsis.
 */
const NameCell = styled.span`
  flex: 1;
  min-width: 0;
  display: flex;
  align-items: center;
  gap: 8px;
  padding: 0 8px;
  svg {
    color: var(--textColor-1);
  }
  [data-kind='folder'] & svg {
    color: var(--accentHigh-ink);
  }
  span {
    overflow: hidden;
    white-space: nowrap;
    text-overflow: ellipsis;
    line-height: 20px;
  }
`;
