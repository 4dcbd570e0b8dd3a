/** A button that drops down several lists side by side, from which one entry is chosen. */
import { observer } from 'mobx-react-lite';
import { type ReactNode, useState } from 'react';
import { withPopup } from '../../hoc/with-popup';
import {
  DropdownArrow,
  DropdownButton,
  DropdownButtonName,
  kPopupPadding,
} from '../../multi-select-dropdown/components';
import { DropdownContent } from '../../multi-select-dropdown/multi-select-dropdown';
import { useUniqueElementId } from '../../use-unique-element-id';
import type { MultiColumnListModel } from './list-models';
import { MultiColumnList, type MultiColumnListProps } from './multi-column-list';

/**
 * Pixels. It gives the popup its default width: three columns make 450.
 */
const kColumnWidth = 150;

interface MultiColumnDropdownSelectorProps {
  model: MultiColumnListModel;
  title: string;
  /**
   * Read out after the title, as in "Title Value". With children in its place, the label is the
   * title alone.
   */
  currentValue?: string;
  /** Of the popup, in pixels. */
  width?: number;
  iconId?: string;
  itemAriaLabel?: string;
  /** In place of the current text and the arrow. */
  children?: ReactNode;
}

export const MultiColumnDropdownSelector = observer(function MultiColumnDropdownSelector({
  model,
  title,
  currentValue,
  width = model.columns.length * kColumnWidth,
  iconId = 'vki-caret-down',
  itemAriaLabel,
  children,
}: MultiColumnDropdownSelectorProps) {
  const [open, setOpen] = useState(false);
  const id = useUniqueElementId('multi-column-list-button');
  return (
    <DropdownButton
      id={id}
      title={title}
      aria-label={children ? title : `${title} ${currentValue ?? ''}`}
      aria-haspopup="dialog"
      aria-expanded={open}
      // What the button stands in may be dragged or selected by the same press.
      onMouseDown={event => event.stopPropagation()}
      onClick={event => {
        // Keeps the click from also counting for whatever the button stands in.
        event.stopPropagation();
        // A click only ever opens. The state goes back to false through onClose of the list, so a
        // second click does not toggle it.
        setOpen(true);
      }}
    >
      {children ?? (
        <>
          <DropdownButtonName>{currentValue}</DropdownButtonName>
          <DropdownArrow iconId={iconId} />
        </>
      )}
      <MultiColumnDropdownList
        show={open}
        model={model}
        width={width}
        itemAriaLabel={itemAriaLabel}
        headingId={id}
        onClose={() => setOpen(false)}
      />
    </DropdownButton>
  );
});

/**
 * closeAfterSelect is left out because the component fills it with onClose: choosing an entry and
 * dismissing the popup end in the same callback.
 */
interface MultiColumnDropdownListProps extends Omit<MultiColumnListProps, 'closeAfterSelect'> {
  show: boolean;
  /** Pixels. */
  width: number;
  popupId?: string;
  /** Of the button that it drops down from. */
  headingId?: string;
  onClose: () => void;
}

/**
 * The props given by name come after the spread, so they win over anything of the same name in it.
 * The expected width leaves out the padding at both sides: a width of 450 gives 450 - 2 × 5 = 440.
 */
export const MultiColumnDropdownList = ({
  width,
  popupId = 'multi-column-dropdown-popup',
  onClose,
  ...rest
}: MultiColumnDropdownListProps) => (
  <Popup
    {...rest}
    close={{ onClose: () => onClose() }}
    appearFrom="top left"
    popupStyle="dropdown"
    popupId={popupId}
    expectedWidth={width - 2 * kPopupPadding}
    expectedHeight={300}
    offsetX={-6}
    shadowOffsetY={10}
    width={width}
    closeAfterSelect={onClose}
  />
);

/**
 * Made once, outside of any component. If it were made while drawing, each drawing would give a
 * new component type, and React would mount the popup afresh and lose its state. The width stays
 * with the frame; the other props go on to the columns.
 */
const Popup = withPopup()(({ width, ...list }: MultiColumnListProps & { width: number }) => (
  <DropdownContent style={{ width }}>
    <MultiColumnList {...list} />
  </DropdownContent>
));
