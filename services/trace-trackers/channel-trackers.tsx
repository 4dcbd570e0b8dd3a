import { firstExtensionHavingInterface } from 'libs/service-api/api-mixins';
import type { Channels } from 'libs/varn-channels/channels';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { Tracker } from './calculate-tracker';
import { kReadoutHeightPix } from './label-places';
import { isTraceTrackers } from './trace-trackers';

interface ChannelTrackersProps {
  channelsPane: Channels;
  className?: string;
}

/** A mark on each trace under the pointer, and its value beside it. Labels lie over all marks. */
export const ChannelTrackers = observer(function ChannelTrackers({ channelsPane, className }: ChannelTrackersProps) {
  const trackers = firstExtensionHavingInterface(channelsPane, isTraceTrackers)?.allTrackers;
  if (!trackers) return null;
  return (
    <Layer className={className} data-testid="channel-trackers">
      {trackers.length > 0 && <Hairline style={{ left: channelsPane.blocksView.dataLimitedCursorClientX }} />}
      {trackers.map((tracker, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: one for each trace
        <ChannelTracker key={`mark ${index}`} tracker={tracker} />
      ))}
      {trackers.map((tracker, index) => (
        <ChannelTrackerReadout
          // biome-ignore lint/suspicious/noArrayIndexKey: one for each trace
          key={`value ${index}`}
          tracker={tracker}
          viewportWidth={channelsPane.widthPixels}
        />
      ))}
    </Layer>
  );
});

const ChannelTracker = ({ tracker: { x, y, color } }: { tracker: Tracker }) => (
  <Mark style={{ transform: `translate(${x}px, ${y}px)`, color }} />
);

const kLabelDistance = 9;
/** In pixels, rather too many. */
const kCharacterWidth = 7;

function ChannelTrackerReadout({ tracker, viewportWidth }: { tracker: Tracker; viewportWidth: number }) {
  const { x, labelY, text, color } = tracker;
  const isAtEdge = x + kLabelDistance + text.length * kCharacterWidth + 12 > viewportWidth;
  // One with a long unit may have no room on either side: then its number shows.
  const left = isAtEdge ? `max(0px, ${x - kLabelDistance}px - 100%)` : `${x + kLabelDistance}px`;
  return <Label style={{ transform: `translate(${left}, ${labelY}px)`, borderColor: color }}>{text}</Label>;
}

const Layer = styled.div`
  position: absolute;
  inset: 0;
  pointer-events: none;
`;

const Hairline = styled.i`
  position: absolute;
  top: 0;
  bottom: 0;
  width: 1px;
  background: ${({ theme }) => theme.textColor(1)};
  opacity: 0.5;
`;

const Mark = styled.i`
  position: absolute;
  top: -4px;
  left: -4px;
  box-sizing: border-box;
  width: 8px;
  height: 8px;
  border: 2px solid ${({ theme }) => theme.background};
  border-radius: 50%;
  outline: 1.5px solid currentColor;
  outline-offset: -0.5px;
  background: currentColor;
`;

const Label = styled.span`
  position: absolute;
  top: 0;
  left: 0;
  box-sizing: border-box;
  height: ${kReadoutHeightPix}px;
  padding: 0 5px;
  border: 1px solid;
  border-radius: 2px;
  background: ${({ theme }) => theme.textOnDataBackground};
  color: ${({ theme }) => theme.textColor(4)};
  font-size: 11px;
  line-height: ${kReadoutHeightPix - 2}px;
  white-space: nowrap;
`;
