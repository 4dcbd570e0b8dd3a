import styled from 'libs/varn-styled-components';
import type { ReactNode } from 'react';
import { WarningPopup, type WarningPopupProps } from './warning-popup';

type WarningPopupIconProps = Pick<
  WarningPopupProps,
  'messages' | 'showMessage' | 'onMessageDismissed' | 'confirmOptions' | 'dismissText' | 'passthroughMouseEvents'
> & {
  /** The icon from which the popup hangs. */
  children?: ReactNode;
};

/** An icon with a warning popup. It is named after the messages, of which there is at least one. */
export const WarningPopupIcon = ({ children, ...props }: WarningPopupIconProps) => (
  <Anchor title={props.messages.length > 1 ? 'Multiple Errors' : props.messages[0]?.message.title}>
    {children}
    <WarningPopup {...props} appearFrom="top" />
  </Anchor>
);

const Anchor = styled.div`
  display: inline-flex;
  flex: none;
`;
