/**
 * Says below a field why its text is refused. It lies over what stands there and lets the pointer through: the message
 * goes as the field is left, and must not move what the user has just pressed.
 */
import styled from 'libs/varn-styled-components';
import { RowValue } from './forms/form-rows';
import { withPopup } from './hoc/with-popup';
import { StyledPopupContent } from './popup-content';

interface FieldRefusalProps {
  /** Nothing shows without one. */
  message?: string;
  onClose?: (isEscape?: boolean) => void;
}

/** In a form: holds a field and its refusal. */
export const RefusableValue = styled(RowValue)`
  position: relative;
`;

/** Stands beside the field, in a box that is positioned and no higher than the field. */
export const FieldRefusal = ({ message, onClose }: FieldRefusalProps) => (
  <BelowField>
    <RefusalPopup
      show={message !== undefined}
      close={onClose && { onClose }}
      appearFrom="top left"
      hasSmallArrow
      popupStyle="tooltip"
      offsetX={0}
      offsetY={5}
      expectedWidth={100}
      expectedHeight={50}
      passthroughMouseEvents
      message={message}
    />
  </BelowField>
);

const RefusalPopup = withPopup()(({ message }: { message?: string }) => <Message role="alert">{message}</Message>);

const Message = styled(StyledPopupContent)`
  width: max-content;
  max-width: 260px;
  padding: 6px 10px;
  font-size: 12px;
  line-height: 1.4;
`;

/** No wider than a short message, which hangs from its middle. */
const BelowField = styled.div`
  position: absolute;
  bottom: 0;
  left: 0;
  width: 100%;
  max-width: 80px;
  height: 0;
`;
