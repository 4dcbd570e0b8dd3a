import { firstExtensionHavingInterface } from 'libs/service-api/api-mixins';
import type { Channels } from 'libs/varn-channels/channels';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { Tracker } from './calculate-tracker';
import { type Box, kReadoutHeightPix, placeReadouts } from './label-places';
import { isTraceTrackers } from './trace-trackers';

interface ChannelTrackersProps {
  channelsPane: Channels;
  /** Other texts beside the pointer. */
  getTaken?(): readonly Box[];
  className?: string;
}

/** A mark on each trace under the pointer, and its value beside it. Labels lie over all marks. */
export const ChannelTrackers = observer(function ChannelTrackers(props: ChannelTrackersProps) {
  const { channelsPane, getTaken, className } = props;
  const trackers = firstExtensionHavingInterface(channelsPane, isTraceTrackers)?.allTrackers;
  if (!trackers) return null;
  const readouts = placeReadouts(
    trackers.map(tracker => ({ ...tracker, width: tracker.text.length * kCharacterWidth + 12 })),
    channelsPane.widthPixels,
    trackers.length > 0 ? getTaken?.() : [],
  );
  return (
    <Layer className={className} data-testid="channel-trackers">
      {trackers.length > 0 && <Hairline style={{ left: channelsPane.blocksView.dataLimitedCursorClientX }} />}
      {trackers.map((tracker, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: one for each trace
        <ChannelTracker key={`mark ${index}`} tracker={tracker} />
      ))}
      {readouts.map(({ x, labelY, text, color, isAtLeft, distance }, index) => {
        // One with a long unit may have no room on either side: then its number shows.
        const left = isAtLeft ? `max(0px, ${x - distance}px - 100%)` : `${x + distance}px`;
        const transform = `translate(${left}, ${labelY}px)`;
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: one for each trace
          <Label key={`value ${index}`} style={{ transform, borderColor: color }}>
            {text}
          </Label>
        );
      })}
    </Layer>
  );
});

const ChannelTracker = ({ tracker: { x, y, color } }: { tracker: Tracker }) => (
  <Mark style={{ transform: `translate(${x}px, ${y}px)`, color }} />
);

/** In pixels, rather too many. */
const kCharacterWidth = 7;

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
