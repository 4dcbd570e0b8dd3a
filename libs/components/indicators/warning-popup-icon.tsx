import { WarningPopup, type WarningPopupProps } from './warning-popup';

type WarningPopupIconProps = Pick<
  WarningPopupProps,
  'messages' | 'showMessage' | 'onMessageDismissed' | 'confirmOptions' | 'dismissText' | 'passthroughMouseEvents'
>;

/** A warning popup that is named after its messages, of which there is at least one. It has no icon of its own. */
export const WarningPopupIcon = (props: WarningPopupIconProps) => (
  <div title={props.messages.length > 1 ? 'Multiple Errors' : props.messages[0]?.message.title}>
    <WarningPopup {...props} appearFrom="top" />
  </div>
);
