/*
 * Puts a component in a box that fills its parent and scrolls vertically once the content is
 * taller; the box is exported for use by itself, too.
 */
import styled from 'libs/varn-styled-components';
import type { ComponentType } from 'react';

interface ScrollAreaProps {
  /** Pixels. */
  maxHeight?: number;
  className?: string;
}

/** Scrolls its content when that is taller than itself. */
export const ScrollAreaContainer = styled.div.withConfig({
  // `maxHeight` only feeds the CSS below and must not reach the div as an attribute.
  shouldForwardProp: name => name !== 'maxHeight',
})<ScrollAreaProps>`
  position: relative;
  width: 100%;
  height: 100%;
  max-height: ${({ maxHeight }) => maxHeight !== undefined && `${maxHeight}px`};
  overflow-y: auto;
  ${({ theme }) => theme.getNarrowThemedScrollbarCss()}
`;

export const withScrollArea =
  () =>
  <P extends ScrollAreaProps>(Wrapped: ComponentType<P>): ComponentType<P> =>
  props => (
    <ScrollAreaContainer className={props.className} maxHeight={props.maxHeight}>
      <Wrapped {...props} />
    </ScrollAreaContainer>
  );
