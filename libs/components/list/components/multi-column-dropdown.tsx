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
import type { MultiColumnListModel } from './list-models';
import { MultiColumnList, type MultiColumnListProps } from './multi-column-list';

const kColumnWidth = 150;
const kButtonId = 'multi-column-list-button';

interface MultiColumnDropdownSelectorProps {
  model: MultiColumnListModel;
  title: string;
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
  return (
    <DropdownButton
      id={kButtonId}
      title={title}
      aria-label={children ? title : `${title} ${currentValue ?? ''}`}
      aria-haspopup="dialog"
      aria-expanded={open}
      // What the button stands in may be dragged or selected by the same press.
      onMouseDown={event => event.stopPropagation()}
      onClick={event => {
        event.stopPropagation();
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
        onClose={() => setOpen(false)}
      />
    </DropdownButton>
  );
});

interface MultiColumnDropdownListProps {
  show: boolean;
  model: MultiColumnListModel;
  width: number;
  itemAriaLabel?: string;
  onClose: () => void;
}

export const MultiColumnDropdownList = ({
  show,
  model,
  width,
  itemAriaLabel,
  onClose,
}: MultiColumnDropdownListProps) => (
  <Popup
    show={show}
    close={{ onClose: () => onClose() }}
    appearFrom="top left"
    popupStyle="dropdown"
    popupId="multi-column-dropdown-popup"
    headingId={kButtonId}
    expectedWidth={width - 2 * kPopupPadding}
    expectedHeight={300}
    offsetX={-6}
    shadowOffsetY={10}
    model={model}
    width={width}
    itemAriaLabel={itemAriaLabel}
    closeAfterSelect={onClose}
  />
);

const Popup = withPopup()(({ width, ...list }: MultiColumnListProps & { width: number }) => (
  <DropdownContent style={{ width }}>
    <MultiColumnList {...list} />
  </DropdownContent>
));
