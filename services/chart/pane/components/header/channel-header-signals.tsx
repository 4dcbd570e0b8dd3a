/** The signals of a lane in its header: badge and name of each, or in a low lane the name of the first beside its badge. */
import {
  getFullHeaderHeight,
  kChannelHeaderSignalInfoHeight,
  kChannelHeaderSignalsWidth,
} from 'libs/channel-header/channel-header-constants';
import type { Signal } from 'libs/chart-dataset/signal';
import { ClippedName } from 'libs/components/clipped-name';
import { draggable } from 'libs/components/hoc/draggable';
import { kSignalBadgeRightMargin, SignalBadge } from 'libs/components/signal-badge';
import { kGraphScaleZIndex } from 'libs/graph-scale/graph-scale-constants';
import { kCommonTxtGeneralOff } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import type { ChannelDescriptor } from 'libs/varn-channels/channel-descriptor';
import type { ChannelView } from 'libs/varn-channels/channel-view';
import type { ChannelsOptions } from 'libs/varn-channels/channels-interfaces';
import { HelpContent, hoverHelp } from 'libs/varn-help';
import styled, { css } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { verticalScrollbarHelp } from '../../chart-pane-help';
import { MaximizeChannelButton, stop } from './maximize-channel-button';
import { hasChannelProperties, ShowSignalsPropertiesButton } from './show-signals-properties-button';

/** What is dragged from one lane to another. */
export interface SignalDragItem {
  type: 'signal';
  signal: Signal;
  channel: ChannelDescriptor;
}

interface ChannelHeaderSignalsProps {
  channel: ChannelView;
  /** The pointer is over the header. */
  containerHovered: boolean;
  channelOptions: ChannelsOptions;
}

export const ChannelHeaderSignals = observer(function ChannelHeaderSignals(props: ChannelHeaderSignalsProps) {
  const { channel: lane, containerHovered, channelOptions } = props;
  const { layoutInteractivity: layout } = lane.channelsRef;
  const { signals } = lane;
  const isCompact = lane.dataHeight < getFullHeaderHeight(lane.signals.length);
  const SignalOfHeader = isCompact ? ChannelHeaderSignalCompact : ChannelHeaderSignal;
  const content = (
    <>
      <Signals $isCompact={isCompact}>
        {signals.map(signal => (
          <SignalOfHeader key={signal.id.localId} signal={signal} channelView={lane} channelOptions={channelOptions} />
        ))}
      </Signals>
      {channelOptions.canEditChannel && (
        <Controls $isHovered={containerHovered} $isCompact={isCompact}>
          <MaximizeChannelButton
            channel={lane}
            containerHovered
            inMaxMode={layout.channelAtMaximumHeight === lane}
            toggleMaxChannel={maximised => layout.uaToggleMaximumHeightForChannel(maximised)}
          />
          {hasChannelProperties() && (
            <ButtonPlace aria-label="Open channel properties" onMouseOver={stop} {...hoverHelp(kPropertiesHelp)}>
              <ShowSignalsPropertiesButton model={lane} />
            </ButtonPlace>
          )}
        </Controls>
      )}
    </>
  );
  if (isCompact) return <Column>{content}</Column>;
  const scrollLanes = (deltaY: number) => (layout as ScrollsLanes).onMouseWheel?.(deltaY);
  return (
    <Column onWheel={({ deltaY }) => scrollLanes(deltaY)} {...hoverHelp(verticalScrollbarHelp)}>
      {content}
    </Column>
  );
});

interface ScrollsLanes {
  onMouseWheel?(deltaY: number): void;
}

const kPropertiesHelp = (
  <HelpContent title="Channel Properties" content={[{ icon: 'click', content: 'Click to open channel properties.' }]} />
);

const kSignalHelp = (
  <HelpContent
    title={localise('channel-header.signal.title', 'Signal')}
    content={[
      {
        icon: 'drag-vertical',
        content: localise(
          'channel-header.signal.help',
          'Drag to another channel. With Ctrl held it stays here as well.',
        ),
      },
    ]}
  />
);

interface SignalOfHeaderProps {
  signal: Signal;
  channelView: ChannelView;
  channelOptions: ChannelsOptions;
}

const nameWithState = (signal: Signal, isOn: boolean): string =>
  isOn ? signal.displayName : `${kCommonTxtGeneralOff}: ${signal.displayName}`;

const ChannelHeaderSignal = observer(function ChannelHeaderSignal({ signal, ...rest }: SignalOfHeaderProps) {
  const isOn = signal.isEnabledDisplayed;
  const { displayName: name } = signal;
  return (
    <SignalSource signal={signal} {...rest} Row={FullRow} hoverLabel={name}>
      <SignalBadge
        signalColor={signal.color}
        isCalculated={signal.isCalculated}
        componentSize="small"
        margin={`2px ${kSignalBadgeRightMargin}px 0 0`}
        isPartial={!isOn}
        title={nameWithState(signal, isOn)}
      />
      <NameInLane signal={signal} channelView={rest.channelView} isOn={isOn} data-testid="ui-test-signal" />
    </SignalSource>
  );
});

interface NameInLaneProps extends Pick<SignalOfHeaderProps, 'signal' | 'channelView'> {
  isOn: boolean;
  'data-testid'?: string;
}

/** What tells it from the names of other lanes is seen, too. */
const NameInLane = observer(function NameInLane({ signal, channelView, isOn, ...rest }: NameInLaneProps) {
  const others = channelView.channelsRef.lanes.flatMap(lane => lane.signals.filter(other => other !== signal));
  return (
    <Name
      {...rest}
      $isOn={isOn}
      name={signal.displayName}
      others={others.map(other => other.displayName)}
      title={signal.getUniqueDisplayName(channelView.signals)}
    />
  );
});

const ChannelHeaderSignalCompact = observer(function ChannelHeaderSignalCompact(props: SignalOfHeaderProps) {
  const { signal, ...rest } = props;
  // A search for devices greys the badges at once, since it may take long.
  const isOn = signal.isCalculated || signal.streamSettings?.samplingEnabled === true;
  return (
    <SignalSource signal={signal} {...rest} Row={CompactRow} hoverLabel={nameWithState(signal, isOn)}>
      <CompactBadge data-testid="ui-test-signal">
        <SignalBadge
          signalColor={signal.color}
          isCalculated={signal.isCalculated}
          isCompact
          margin="2px 1px 0 0"
          isPartial={!isOn}
          title={signal.getUniqueDisplayName(rest.channelView.signals)}
        />
      </CompactBadge>
      {signal === rest.channelView.signals[0] && (
        <NameInLane signal={signal} channelView={rest.channelView} isOn={isOn} />
      )}
    </SignalSource>
  );
});

interface SignalSourceProps extends SignalOfHeaderProps {
  Row: typeof FullRow;
  hoverLabel: string;
  children: ReactNode;
}

/** The signal can be dragged to another lane where lanes can be changed. */
function SignalSource({ signal, channelView, channelOptions, Row, hoverLabel, children }: SignalSourceProps) {
  const { descriptor } = channelView;
  const label = <HoverLabel aria-hidden>{hoverLabel}</HoverLabel>;
  if (!channelOptions.canEditChannel || !descriptor) {
    return (
      <Row>
        {children}
        {label}
      </Row>
    );
  }
  const item: SignalDragItem = { type: 'signal', signal, channel: descriptor };
  return (
    <DraggedRow item={item} Row={Row}>
      {children}
      {label}
    </DraggedRow>
  );
}

interface DraggedRowProps {
  item: SignalDragItem;
  Row: typeof FullRow;
  children: ReactNode;
}

const DraggedRow = draggable()(({ Row, children }: DraggedRowProps) => (
  <Row $isActive {...hoverHelp(kSignalHelp)}>
    {children}
  </Row>
));

const Column = styled.div`
  position: relative;
  display: flex;
  flex: none;
  flex-direction: column;
  box-sizing: border-box;
  width: ${kChannelHeaderSignalsWidth}px;
  height: 100%;
  padding: 4px 0 0 5px;
`;

const Signals = styled.div<{ $isCompact: boolean }>`
  display: flex;
  flex: 1;
  flex-direction: ${({ $isCompact }) => ($isCompact ? 'row' : 'column')};
  align-items: ${({ $isCompact }) => ($isCompact ? 'stretch' : 'flex-start')};
  min-height: 0;
  max-height: ${({ $isCompact }) => ($isCompact ? '14px' : 'none')};

  & > * {
    min-width: 0;
  }
  & > * + * {
    flex: none;
    margin-left: ${({ $isCompact }) => ($isCompact ? 1 : 0)}px;
  }
`;

/**
 * They appear under the pointer, where they keep their place, and when the keyboard reaches them. In a low lane a long name
 * ends where they begin.
 */
const Controls = styled.div<{ $isHovered: boolean; $isCompact: boolean }>`
  position: absolute;
  ${({ $isCompact }) => ($isCompact ? 'top: 2px; right: 0; padding: 2px 4px;' : 'bottom: 3px; left: 4px;')}
  display: flex;
  gap: 8px;
  background: ${({ theme }) => theme.backgroundColor(2)};
  opacity: ${({ $isHovered }) => ($isHovered ? 1 : 0)};
  transition: opacity 120ms;

  &:focus-within {
    opacity: 1;
  }
  & > span {
    display: flex;
  }
`;

const ButtonPlace = styled.span.attrs({ role: 'group' })``;

const HoverLabel = styled.span`
  position: absolute;
  top: 0;
  left: 0;
  z-index: ${kGraphScaleZIndex + 1};
  display: none;
  width: max-content;
  padding: 1px 2px;
  border: 1px solid ${({ theme }) => theme.uiColor(2)};
  border-radius: 2px;
  background: ${({ theme }) => theme.backgroundColor(9)};
  color: ${({ theme }) => theme.textColor(4)};
  font-family: UIFontregular, sans-serif;
  font-size: 12px;
  white-space: nowrap;
  pointer-events: none;
`;

interface RowProps {
  $isActive?: boolean;
}

const activeRow = css`
  border-radius: 2px;
  cursor: grab;

  &:hover {
    background: ${({ theme }) => theme.uiColor(0)};
  }
`;

const FullRow = styled.div<RowProps>`
  position: relative;
  display: flex;
  align-items: center;
  box-sizing: border-box;
  max-width: ${kChannelHeaderSignalsWidth - 5}px;
  height: ${kChannelHeaderSignalInfoHeight}px;
  ${({ $isActive }) => $isActive && activeRow}

  &:hover > ${HoverLabel} {
    display: block;
    left: 12px; /* beside the badge, with the text where the name is */
  }
`;

const CompactRow = styled.div<RowProps>`
  position: relative;
  display: flex;
  gap: 3px;
  height: 100%;
  line-height: 15px;
  ${({ $isActive }) => $isActive && activeRow}

  &:hover > ${HoverLabel} {
    display: block;
    top: -2px;
    left: 7px;
  }
`;

const CompactBadge = styled.span`
  display: contents;
`;

const Name = styled(ClippedName)<{ $isOn: boolean }>`
  color: ${({ theme, $isOn }) => ($isOn ? theme.textColor(3) : theme.textColor(0))};
  font-family: UIFontnarrow, sans-serif;
  font-size: 12px;
`;
