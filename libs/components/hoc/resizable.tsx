import styled from 'libs/varn-styled-components';
import { type ComponentType, createContext } from 'react';

/** True while the user drags the border of something around the reader. */
export const ResizableContext = createContext(false);

/** Tells everything below whether a resize is under way. It resizes nothing itself. */
export const resizable =
  () =>
  <P extends { resizing?: boolean; show?: boolean }>(Wrapped: ComponentType<P>): ComponentType<P> =>
  props => (
    <Box>
      <ResizableContext value={props.resizing ?? false}>
        <Wrapped {...props} show={false} />
      </ResizableContext>
    </Box>
  );

const Box = styled.div`
  position: relative;
  display: flex;
`;
