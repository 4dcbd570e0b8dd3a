/** A button that drops down a list of toggles. The list stays open, so that several can be chosen in turn. */

import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useId, useRef, useState } from 'react';
import { withPopup } from '../hoc/with-popup';
import { FlatList, type FlatListProps } from '../list/components/flat-list';
import type { FlatListModel } from '../list/components/list-models';
import { PopupContent } from '../popup-content';
import { StyledText } from '../text/styled-text';
import { DropdownArrow, DropdownButton, DropdownButtonName, kPopupPadding } from './components';

const kMinimumWidth = 200;
const kHeadingId = 'multi-select-popup-heading-id';

export interface MultiSelectDropdownModel {
  list: FlatListModel;
}

interface Content extends Pick<FlatListProps, 'renderItemChildren' | 'itemAriaLabel'> {
  model: MultiSelectDropdownModel;
  heading?: string;
  /** Below the list, such as buttons for all and none. */
  footer?: ReactNode;
}

interface MultiSelectDropdownProps extends Content {
  /** On the button, whatever is chosen. */
  name: string;
  title?: string;
  id?: string;
  /** Pixels. */
  expectedHeight?: number;
  disabled?: boolean;
}

export const MultiSelectDropdown = observer(function MultiSelectDropdown({
  name,
  title,
  id,
  disabled,
  ...forPopup
}: MultiSelectDropdownProps) {
  const [showPopup, setShowPopup] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const nameId = useId();
  return (
    <DropdownButton
      ref={button}
      id={id}
      title={title}
      disabled={disabled}
      aria-haspopup="dialog"
      aria-expanded={showPopup}
      onClick={() => setShowPopup(!showPopup)}
    >
      <DropdownButtonName id={nameId}>{name}</DropdownButtonName>
      <DropdownArrow iconId="vki-caret-down" />
      <MultiSelectDropdownPopup
        {...forPopup}
        show={showPopup}
        nameId={nameId}
        width={button.current?.getBoundingClientRect().width ?? 0}
        onClose={() => setShowPopup(false)}
      />
    </DropdownButton>
  );
});

interface MultiSelectDropdownPopupProps extends Content {
  show: boolean;
  /** Of the button. */
  width: number;
  /** Of the text that names a popup without a heading. */
  nameId?: string;
  expectedHeight?: number;
  onClose: () => void;
}

export function MultiSelectDropdownPopup({
  show,
  width,
  nameId,
  expectedHeight = 200,
  onClose,
  ...content
}: MultiSelectDropdownPopupProps) {
  const ownWidth = Math.max(kMinimumWidth, width - 2 * kPopupPadding);
  return (
    <Popup
      {...content}
      show={show}
      close={{ onClose: () => onClose() }}
      appearFrom="top left"
      popupStyle="dropdown"
      popupId="multi-select-popup"
      headingId={content.heading ? kHeadingId : nameId}
      expectedWidth={ownWidth}
      expectedHeight={expectedHeight}
      shadowOffsetY={10}
      contentWidth={ownWidth}
    />
  );
}

const Popup = withPopup()(
  observer(({ model, heading, footer, contentWidth, ...forList }: Content & { contentWidth: number }) => (
    <DropdownContent style={{ width: contentWidth + 2 * kPopupPadding }}>
      {heading && (
        <StyledText
          styleName="ModalTitle"
          id={kHeadingId}
          overrides={{ alignment: 'center', elementWidth: '100%', spaceAfter: 18 }}
        >
          {heading}
        </StyledText>
      )}
      <FlatList {...forList} model={model.list} itemAsButton />
      {footer && <Footer>{footer}</Footer>}
    </DropdownContent>
  )),
);

/** The box of everything that drops down from such a button. It never grows out of its popup: the lists in it scroll. */
export const DropdownContent = styled(PopupContent)`
  max-height: inherit;
  padding: 10px ${kPopupPadding}px;
  background: ${({ theme }) => theme.chromeColor};
  color: ${({ theme }) => theme.lightTextColor};
`;

const Footer = styled.div`
  flex: none;
  margin-top: 10px;
`;
