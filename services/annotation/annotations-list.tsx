/** The tab of the sidebar that lists the annotations of all recordings. */

import { getListRowHeight } from 'libs/components/list/components/list-metrics';
import { ListContainer, ListHeaderRow } from 'libs/components/list/components/list-row';
import { VirtualRows } from 'libs/components/list/components/virtual-rows';
import { SearchField } from 'libs/components/search-field';
import { StyledText } from 'libs/components/text/styled-text';
import { instances } from 'libs/factory/index';
import { localise } from 'libs/localisation/localise';
import { HelpContent, hoverHelp } from 'libs/varn-help/index';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { type KeyboardEvent, useState } from 'react';
import { IAnnotationsListMessage } from './annotation-interfaces';
import { AnnotationListItem, kAnnotationRowHeight } from './annotation-list-item';
import {
  type AnnotationsListModel,
  type AnnotationsSearchModel,
  getAnnotationAndRecordingIndex,
  getRecordingOffsets,
  type RecordingAnnotationsModel,
} from './annotations-list-model';

/**
 * Translated once, when the module loads. The sidebar tab and the menu entry use this same
 * constant, so they agree with the label of the panel.
 */
export const kAnnotationsListTitle = localise('annotation-service.sidebar.plugin.title', 'Annotations');

const help = (
  <HelpContent
    title={kAnnotationsListTitle}
    content={[{ icon: 'click', content: 'Click an annotation to see it in its recording.' }]}
  />
);

/**
 * Holds the layout and the arrow keys, and leaves the search text and the rows to observers of
 * their own, so that typing does not render the messages again.
 */
export const AnnotationsList = observer(function AnnotationsList({ model }: { model?: AnnotationsListModel }) {
  // Collected and sorted once for each mounting, lowest priority first; toSorted leaves the shared
  // array as it was. Since the order then stays fixed, the index can serve as key. The hook stands
  // before the early return because React needs the same hooks at each render.
  const [messages] = useState(() => instances(IAnnotationsListMessage).toSorted((a, b) => a.priority - b.priority));
  if (!model) return null;
  // Hears keys that bubble up from anywhere in the panel, so a button inside a row steps as well
  // as the row.
  const step = (event: KeyboardEvent) => {
    if (event.key === 'ArrowDown') model.gotoNextAnnotation();
    else if (event.key === 'ArrowUp') model.gotoPreviousAnnotation();
    else return;
    // Reached for the two arrow keys alone. It keeps the browser from scrolling the list as well,
    // and handlers further out from acting on the same key; other keys pass untouched.
    event.preventDefault();
    event.stopPropagation();
  };
  return (
    <Panel aria-label={kAnnotationsListTitle} onKeyDown={step} {...hoverHelp(help)}>
      {messages.map(({ Component }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they stay as they are
        <Component key={index} />
      ))}
      <AnnotationsSearch model={model.search} />
      <Rows model={model} />
    </Panel>
  );
});

const AnnotationsSearch = observer(function AnnotationsSearch({ model }: { model: AnnotationsSearchModel }) {
  return (
    <SearchField
      value={model.search}
      placeholderText={localise('annotations-list.search', 'Search annotations')}
      valueDidChange={text => model.setSearch(text)}
    />
  );
});

/**
 * Puts headers and annotations into one run of virtual rows. The model counts annotations without
 * headers, so the active index has to be turned into a row number before it can be marked or
 * scrolled to.
 */
const Rows = observer(function Rows({ model }: { model: AnnotationsListModel }) {
  // State rather than a ref: the element is null at the first render, and setting it renders
  // again, so that VirtualRows receives the element it scrolls in.
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  const { recordingsAnnotations: groups, orderedAnnotations, activeAnnotationListIndex: active } = model;
  // With groups of 3 and 2 the offsets are 0 and 4. Active index 3, the first of the second group,
  // becomes 4 through offset 0 and then 5 through offset 4, right below the header in row 4. Index
  // 2 becomes 3 and stops there. The comparison uses the row as already shifted, so the offsets
  // must be in rising order.
  const offsets = getRecordingOffsets(groups);
  // Each group before the active annotation, and its own, has a header.
  const activeRow = active < 0 ? -1 : offsets.reduce((row, offset) => (offset <= row ? row + 1 : row), active);
  return (
    <Well ref={setScroller} tabIndex={-1} aria-label={kAnnotationsListTitle}>
      {groups.length === 0 && (
        <StyledText styleName="Paragraph" overrides={{ leftIndent: 8, intent: 'muted' }}>
          {model.search.search
            ? localise('annotations-list.nothing-found', 'No annotation matches the search.')
            : localise(
                'annotations-list.empty',
                'There are no annotations in this project. Double click on data in the chart to add one.',
              )}
        </StyledText>
      )}
      <VirtualRows
        count={orderedAnnotations.length + groups.length}
        estimatedHeight={getListRowHeight(kAnnotationRowHeight)}
        keyOf={row => {
          // The count passed above is exactly headers plus annotations, so a row within it has a
          // group; the default 0 is there for the type.
          const { recordingIndex = 0, annotationIndex } = getAnnotationAndRecordingIndex(row, offsets);
          const { recording, annotations } = groups[recordingIndex];
          // The recording's id is part of the key because annotations of different recordings can
          // have equal ids. A header has the recording's id and a space, which sets it apart from
          // its annotations.
          return `${recording.id} ${annotationIndex === undefined ? '' : annotations[annotationIndex].id}`;
        }}
        renderRow={row => <AnnotationsRow row={row} offsets={offsets} groups={groups} isSelected={row === activeRow} />}
        rowInSight={activeRow}
        scroller={scroller}
      />
    </Well>
  );
});

interface AnnotationsRowProps {
  row: number;
  offsets: readonly number[];
  groups: readonly RecordingAnnotationsModel[];
  isSelected: boolean;
}

/**
 * Finds its own content from the row number, with the same offsets that the parent used for the
 * keys and the selection. If the two came from different groups, a row would show another
 * annotation than its key says.
 */
const AnnotationsRow = observer(function AnnotationsRow({ row, offsets, groups, isSelected }: AnnotationsRowProps) {
  const { recordingIndex, annotationIndex } = getAnnotationAndRecordingIndex(row, offsets);
  const group = recordingIndex === undefined ? undefined : groups[recordingIndex];
  const annotations = group?.collection;
  // Draws nothing when the row has no group or the recording's dataset has no collection, since an
  // item needs the collection beside its annotation.
  if (!group || !annotations) return null;
  if (annotationIndex === undefined) return <RecordingAnnotationsHeader group={group} />;
  const annotation = group.annotations[annotationIndex];
  return (
    <AnnotationListItem
      annotation={annotation}
      annotations={annotations}
      onNavigateToAnnotation={group.onNavigateToAnnotation}
      timeDisplayMode={group.timeDisplayMode}
      isSelected={isSelected}
    />
  );
});

const RecordingAnnotationsHeader = observer(function RecordingAnnotationsHeader({
  group: { recording, annotations },
}: {
  group: RecordingAnnotationsModel;
}) {
  const { name } = recording;
  // Counts what the search has left, not all that the recording has: with 3 annotations and one
  // match the header ends in "(1)". Groups without a match are dropped earlier, so 0 is not
  // expected here.
  const count = annotations.length;
  return (
    <ListHeaderRow
      headerTitle={localise('recording-annotations.list.header', '${0} (${1})', name, count)}
      title={
        count > 1
          ? localise('recording-annotations.list.title.plural', '${0} (${1} annotations)', name, count)
          : localise('recording-annotations.list.title', '${0} (${1} annotation)', name, count)
      }
    />
  );
});

/**
 * A flex item does not shrink below its content by default. With min-height 0 here and on the
 * well, a long list scrolls inside the well instead of stretching the sidebar.
 */
const Panel = styled.section`
  display: flex;
  flex: 1;
  flex-direction: column;
  gap: 8px;
  min-height: 0;
`;

/**
 * tabIndex -1 lets the well take the focus by click or script, and the outline is removed so that
 * no frame appears around the whole list then.
 */
const Well = styled(ListContainer)`
  flex: 1;
  min-height: 0;
  outline: none;
`;
