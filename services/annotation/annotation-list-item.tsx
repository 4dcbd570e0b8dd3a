/*
 * Draws one annotation as a row of a list and builds the context menu that goes with it. A click
 * makes the annotation active and then jumps to it, a double click goes on to the name field of
 * the properties view, and the buttons jump or remove. The row follows the annotation through
 * observer and learns from a prop that it is the selected one, on which an effect may take the
 * keyboard focus from another row of the same list. Removals go through the StandardAnnotations
 * collection, jumps through the optional callback.
 */
import { SysTimeMode } from 'engine/protocol/enums';
import { getColorSelectorColorFromIndex } from 'libs/color/colors';
import { rgbToCss } from 'libs/color/utility';
import { ContextMenu } from 'libs/components/context-menu/context-menu';
import type { ContextMenuItem } from 'libs/components/context-menu/context-menu-item';
import { ListButton } from 'libs/components/list/components/list-button';
import {
  ListButtonCell,
  ListIconCell,
  ListRow,
  ListTitleAndSubtitleCell,
} from 'libs/components/list/components/list-row';
import { localise } from 'libs/localisation/localise';
import type { Annotation } from 'libs/varn-annotations/annotation';
import { kUntitledAnnotationText } from 'libs/varn-annotations/annotation-texts';
import type { StandardAnnotations } from 'libs/varn-annotations/standard-annotations';
import { observer } from 'mobx-react-lite';
import { useEffect, useRef } from 'react';
import { beginNaming } from './annotation-properties';
import type { NavigateToAnnotation } from './annotations-list-model';

export const kAnnotationRowHeight = 'normal';

const kRemoveItemText = localise('annotation-list-item.remove', 'Remove annotation');

interface AnnotationListItemProps {
  annotation: Annotation;
  annotations: StandardAnnotations;
  onNavigateToAnnotation?: NavigateToAnnotation | undefined;
  timeDisplayMode?: SysTimeMode;
  isSelected?: boolean;
}

export const AnnotationListItem = observer(function AnnotationListItem(props: AnnotationListItemProps) {
  const { annotation, annotations, onNavigateToAnnotation, timeDisplayMode, isSelected } = props;
  const { displayName, source, colorIndex, canBeDeleted } = annotation;
  const title = displayName || kUntitledAnnotationText;
  const jumpText = localise('annotation-list-item.jump', 'Jump to annotation in recording');
  const row = useRef<HTMLDivElement>(null);
  // Runs after the row is in the page, and again only when isSelected changes. Losing the
  // selection does nothing.
  useEffect(() => {
    if (isSelected) takeKeyboardFromOtherRow(row.current);
  }, [isSelected]);
  return (
    <ContextMenu items={() => getContextMenu(annotation, annotations, onNavigateToAnnotation)}>
      <ListRow
        ref={row}
        rowHeight={kAnnotationRowHeight}
        onlyShowButtonsOnHover
        isSelected={isSelected}
        title={localise('annotation-list-item.clickjump', 'Click to jump to annotation in recording')}
        aria-label={title}
        onClick={() => {
          // A double click is preceded by its single clicks, so this annotation has been made
          // active before beginNaming looks for the name field.
          annotations.setActive(annotation);
          onNavigateToAnnotation?.(annotation);
        }}
        onDoubleClick={({ currentTarget }) => beginNaming(currentTarget.ownerDocument)}
      >
        <ListIconCell
          iconID={source === 'stimulator' ? 'vki-annotation-stimulator' : 'vki-annotation-fill'}
          color={rgbToCss(getColorSelectorColorFromIndex(colorIndex))}
          title={title}
        />
        <ListTitleAndSubtitleCell
          titleText={title}
          titleIsItalisized={!displayName}
          subtitleText={formatPlace(annotation, timeDisplayMode)}
        />
        {canBeDeleted && (
          <ListButtonCell
            content={
              <ListButton
                icon="vki-trash"
                intent="destructive"
                title={kRemoveItemText}
                onClick={() => {
                  // The keyboard would go with the row, and not to the one that becomes active.
                  getList(row.current)?.focus();
                  annotations.uaDelete(annotation);
                }}
              />
            }
          />
        )}
        <ListButtonCell
          content={
            <ListButton icon="vki-jump-arrow" title={jumpText} onClick={() => onNavigateToAnnotation?.(annotation)} />
          }
        />
      </ListRow>
    </ContextMenu>
  );
});

/**
 * Gives null or undefined when the row is not mounted or stands outside a list; what is done with
 * the result is then skipped.
 */
const getList = (row: HTMLElement | null) => row?.closest<HTMLElement>('[role="list"]');

/** Else its keys and buttons would go on meaning the annotation that was active before. */
function takeKeyboardFromOtherRow(row: HTMLElement | null): void {
  const { activeElement } = document;
  // Focus moves only inside the list. If it is in a text field elsewhere it stays there, and if it
  // is already in this row, on one of its buttons for example, it stays too.
  if (getList(row)?.contains(activeElement) && !row?.contains(activeElement)) row?.focus();
}

function formatPlace(annotation: Annotation, timeMode = SysTimeMode.kTimeOfDay): string {
  const time = annotation.formattedTime(timeMode);
  if (timeMode !== SysTimeMode.kFromStartOfBlock) return time;
  // Blocks count from 0 in the data and from 1 for people, so blockIndex 0 reads "in block 1".
  // Only a time from the start of a block needs the block to be named.
  return time + localise('annotation-list-item.inblock', ' in block ${0}', annotation.tickPos.blockIndex + 1);
}

/**
 * Both items are present whatever the annotation, and enabled tells whether they can act. The
 * row's own remove button differs: it is left out when the annotation can't be deleted.
 */
export function getContextMenu(
  annotation: Annotation,
  annotations: StandardAnnotations,
  onNavigateToAnnotation?: NavigateToAnnotation,
): ContextMenuItem[] {
  const show = localise('annotation-list-item.show.in.recording', 'Show in recording');
  return [
    {
      label: show,
      ariaLabel: show,
      enabled: onNavigateToAnnotation !== undefined,
      callback: () => onNavigateToAnnotation?.(annotation),
    },
    {
      label: kRemoveItemText,
      ariaLabel: kRemoveItemText,
      enabled: annotation.canBeDeleted,
      callback: () => void annotations.uaDelete(annotation),
    },
  ];
}
