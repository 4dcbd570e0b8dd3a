import styled from 'libs/varn-styled-components';
import { type ComponentType, useState } from 'react';
import { PopupContent } from '../popup-content';
import { getDisplayName } from './get-display-name';
import { withPopup } from './with-popup';

interface DropdownProps {
  disabled?: boolean;
  /** Inside the popup, as a length or in pixels. */
  padding?: string | number;
}

/** Pairs a button with content that drops down from it. The content gets `closeDropdown`. */
export const withDropdown =
  () =>
  <C extends object, B extends object>(
    Content: ComponentType<C>,
    Button: ComponentType<B>,
  ): ComponentType<Omit<C, 'closeDropdown'> & B & DropdownProps> => {
    const WithDropdown = (props: DropdownProps) => {
      const [isOpen, setIsOpen] = useState(false);
      const close = () => setIsOpen(false);
      return (
        <Container onClick={() => !props.disabled && setIsOpen(true)}>
          <Button {...(props as B)} />
          <DropdownPopup
            show={isOpen}
            popupId="with-dropdown-popup"
            appearFrom="top left"
            popupStyle="dropdown"
            expectedWidth={300}
            expectedHeight={300}
            offsetX={-6}
            shadowOffsetY={10}
            close={{ onClose: close }}
            padding={props.padding}
          >
            {isOpen && <Content {...(props as unknown as C)} closeDropdown={close} />}
          </DropdownPopup>
        </Container>
      );
    };
    WithDropdown.displayName = `withDropdown(${getDisplayName(Content)})`;
    return WithDropdown as ComponentType<Omit<C, 'closeDropdown'> & B & DropdownProps>;
  };

const Container = styled.div`
  position: relative;
  display: inline-flex;
  width: fit-content; /* in a column as well, or a click beside the button would open the popup */
`;

const Column = styled(PopupContent)<{ padding?: string | number }>`
  padding: ${({ padding = '10px 5px' }) => (typeof padding === 'number' ? `${padding}px` : padding)};
`;

const DropdownPopup = withPopup()(Column);
