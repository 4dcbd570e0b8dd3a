/*
 * Wraps a component in a box that follows the pointer and hands the result down as `hovered`.
 */
import styled from 'libs/varn-styled-components';
import { type ComponentType, useState } from 'react';
import { getDisplayName } from './hoc/get-display-name';

/** Tells a component whether the pointer has moved over it. */
export const withHover =
  () =>
  <P extends { hovered: boolean }>(Wrapped: ComponentType<P>): ComponentType<Omit<P, 'hovered'>> => {
    const WithHover = (props: Omit<P, 'hovered'>) => {
      // Every move sets `true` again, which leaves the state as it is; leaving the box resets it.
      const [hovered, setHovered] = useState(false);
      return (
        <Box onMouseMove={() => setHovered(true)} onMouseLeave={() => setHovered(false)}>
          <Wrapped {...({ ...props, hovered } as P)} />
        </Box>
      );
    };
    WithHover.displayName = `withHover(${getDisplayName(Wrapped)})`;
    return WithHover;
  };

/**
 * The box takes part in layout: it grows in a flex row and may shrink below its content.
 */
const Box = styled.div`
  display: flex;
  flex: 1;
  min-width: 0;
`;
