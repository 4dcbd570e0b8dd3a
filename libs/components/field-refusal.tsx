/**
 * Says below a field why its text is refused. It lies over what stands there, since it must not move what the user has just
 * pressed, and lets the pointer through.
 */
import styled from 'libs/varn-styled-components';
import { useEffect, useRef } from 'react';
import { RowValue } from './forms/form-rows';
import { withPopup } from './hoc/with-popup';
import { StyledPopupContent } from './popup-content';

interface FieldRefusalProps {
  /** Nothing shows without one. */
  message?: string;
  /** For Escape, and when the user goes on to what lies under the message. */
  onClose?: () => void;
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
      close={onClose && { onClose: isEscape => isEscape && onClose() }}
      onCovers={onClose}
      appearFrom="top left"
      hasSmallArrow
      popupStyle="tooltip"
      offsetX={0}
      offsetY={5}
      expectedWidth={100}
      expectedHeight={50}
      passthroughMouseEvents
      style={{ pointerEvents: 'none' }}
      message={message}
    />
  </BelowField>
);

interface RefusalProps {
  message?: string;
  /** The user types into something that it hides. */
  onCovers?: () => void;
}

const RefusalPopup = withPopup()(({ message, onCovers }: RefusalProps) => {
  const box = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const page = box.current?.ownerDocument;
    const look = () => {
      if (box.current && page?.activeElement && isOver(box.current, page.activeElement)) onCovers?.();
    };
    look();
    page?.addEventListener('focusin', look);
    return () => page?.removeEventListener('focusin', look);
  });
  return (
    <Message ref={box} role="alert">
      {message}
    </Message>
  );
});

function isOver(box: Element, focused: Element): boolean {
  if (!focused.matches('input, textarea, select')) return false; // but a panel, in which all of this lies
  const [one, other] = [box, focused].map(element => element.getBoundingClientRect());
  return one.left < other.right && other.left < one.right && one.top < other.bottom && other.top < one.bottom;
}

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
