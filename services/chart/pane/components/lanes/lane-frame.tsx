import type { ChannelView } from 'libs/varn-channels/channel-view';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { ComponentProps } from 'react';

/** As high as its lane, with the lines between it and its neighbours; the same for the lane and for what stands between blocks. */
export const LaneFrame = observer(function LaneFrame({ lane, ...rest }: ComponentProps<'div'> & { lane: ChannelView }) {
  const { height = 0, topPixel, internalTopPixel, internalHeight, options } = lane;
  const isFramed = options.header !== 'none';
  const top = internalTopPixel - topPixel;
  return (
    <Frame
      {...rest}
      style={{
        height,
        borderTopWidth: isFramed ? top : 0,
        // The last lane is as high as its inside, which may begin a line lower.
        borderBottomWidth: isFramed ? Math.max(0, height - internalHeight - top) : 0,
      }}
    />
  );
});

const Frame = styled.div`
  box-sizing: border-box;
  border: 0 solid ${({ theme }) => theme.backgroundColor(6)};
`;
