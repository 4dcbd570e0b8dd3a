import {
  kChannelHeaderSignalsWidth,
  kCompactShortHeaderUnitsWidth,
} from 'libs/channel-header/channel-header-constants';
import { ContextMenu } from 'libs/components/context-menu/context-menu';
import type { ChannelView } from 'libs/varn-channels/channel-view';
import type { ChannelsOptions } from 'libs/varn-channels/channels-interfaces';
import { hasChannelsContextMenu } from 'libs/varn-channels/channels-menu';
import {
  makeChannelHeaderMenuContext,
  makeChannelHeaderPreviewMenuContext,
} from 'libs/varn-channels/channels-menu-context';
import { getUnitOfNumbers } from 'libs/varn-channels/scale-values';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useState } from 'react';
import { useBlockAtLeft } from '../use-block-at-left';
import { ChannelHeaderSignals } from './channel-header-signals';
import { UprightUnit } from './chart-scale';

interface ChannelHeaderProps {
  channel: ChannelView;
  /** In pixels. */
  headerWidth: number;
  display: 'full' | 'scale only';
  channelOptions: ChannelsOptions;
  /** The lane's scale. */
  children?: ReactNode;
}

/** What stands left of a lane's traces: its signals, their unit and the scale. */
export const ChannelHeader = observer(function ChannelHeader(props: ChannelHeaderProps) {
  const { channel: lane, headerWidth, display, channelOptions, children } = props;
  const [isHovered, setIsHovered] = useState(false);
  const { channelsRef: lanes } = lane;
  const isFull = display === 'full';
  const menu = hasChannelsContextMenu(lanes) ? lanes.menu : undefined;
  const openMenu = () => {
    const makeContext =
      channelOptions.hasCompleteContextMenu === false
        ? makeChannelHeaderPreviewMenuContext
        : makeChannelHeaderMenuContext;
    menu?.open(makeContext(lanes, lane));
  };
  return (
    <Menu items={() => menu?.items ?? []} onContextMenu={openMenu}>
      <Header
        data-testid="channel-header"
        style={{ width: headerWidth }}
        onPointerMove={({ currentTarget, target }) => {
          // Of an open panel moves come here too, but no leave once it closes.
          if (currentTarget.contains(target as Node)) setIsHovered(true);
        }}
        onPointerLeave={() => setIsHovered(false)}
      >
        {isFull && <ChannelHeaderSignals channel={lane} containerHovered={isHovered} channelOptions={channelOptions} />}
        <UnitAndScale
          role="group"
          aria-label="unit and scale container"
          style={{ width: isFull ? headerWidth - kChannelHeaderSignalsWidth : headerWidth }}
        >
          <Unit>
            <ChannelUnitLabel channel={lane} />
          </Unit>
          {children}
        </UnitAndScale>
      </Header>
    </Menu>
  );
});

const ChannelUnitLabel = observer(function ChannelUnitLabel({ channel: lane }: { channel: ChannelView }) {
  const unit = getUnitOfNumbers(lane.scale, useBlockAtLeft(lane), lane.shortChannelMode);
  return <UprightUnit title={unit || undefined}>{unit}</UprightUnit>;
});

/** Above the traces, over which the numbers of the scale reach. */
const Menu = styled(ContextMenu)`
  z-index: 3;
  flex: none;
  height: 100%;
`;

const Header = styled.div`
  display: flex;
  height: 100%;
  background: ${({ theme }) => theme.backgroundColor(2)};
`;

const UnitAndScale = styled.div`
  display: flex;
  flex: none;
`;

const Unit = styled.div`
  display: flex;
  flex: none;
  align-items: center;
  justify-content: center;
  width: ${kCompactShortHeaderUnitsWidth}px;
  height: 100%;
`;
