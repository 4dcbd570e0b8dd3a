/** The time selection in the lanes: its ground under the traces, and over them how long it is. Both move with every frame. */

import { TickPositionHelpers } from 'libs/chart-dataset/types';
import type { Channels } from 'libs/varn-channels/channels';
import { LaneSelection } from 'libs/varn-channels/selections/lane-selection';
import { ChannelsRegions } from 'libs/varn-regions/lanes-regions';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { placedBy } from '../placed-by';
import { useComputed } from '../use-computed';

/** A narrower selection has no room for its duration. */
const kLeastWidthForDuration = 48;

/** In pixels of the lanes area. Nothing when it is out of view. */
function getPlace({ selection, blocksView, lanes }: Channels) {
  if (!selection) return undefined;
  const left = Math.round(blocksView.tickPosToClientPix(selection.leftTickPos));
  const width = Math.max(1, Math.round(blocksView.tickPosToClientPix(selection.rightTickPos)) - left);
  if (left + width < 0 || left > blocksView.width) return undefined;
  const selected = new Set(selection.channelsInSelection.map(({ id }) => id));
  let top = Number.POSITIVE_INFINITY;
  let bottom = Number.NEGATIVE_INFINITY;
  for (const { descriptorId, internalTopPixel, internalDataHeight } of lanes) {
    if (!selected.has(descriptorId)) continue;
    top = Math.min(top, internalTopPixel);
    bottom = Math.max(bottom, internalTopPixel + internalDataHeight);
  }
  return bottom > top ? { left, width, top, height: bottom - top } : undefined;
}

/**
 * A region was just made from the selection, or chosen: it says where it is and how long, and its ground is that of the traces.
 */
function isActiveRegion({ selection, regions }: Channels): boolean {
  const region = regions instanceof ChannelsRegions ? regions.activeRegion : undefined;
  return (
    selection !== undefined &&
    region !== undefined &&
    TickPositionHelpers.isEqualTo(region.leftTickPos, selection.leftTickPos) &&
    TickPositionHelpers.isEqualTo(region.rightTickPos, selection.rightTickPos)
  );
}

const placeOnSelection = (lanes: Channels) =>
  placedBy<HTMLDivElement>(({ style }) => {
    const place = getPlace(lanes);
    style.display = place ? 'block' : 'none';
    if (!place) return;
    style.transform = `translate(${place.left}px, ${place.top}px)`;
    style.width = `${place.width}px`;
    style.height = `${place.height}px`;
  });

export const SelectionGround = observer(function SelectionGround({ lanes }: { lanes: Channels }) {
  const isBare = useComputed(lanes, isActiveRegion);
  return <Ground ref={placeOnSelection(lanes)} $isBare={isBare} />;
});

export const SelectionDuration = observer(function SelectionDuration({ lanes }: { lanes: Channels }) {
  const isShown = useComputed(
    lanes,
    channels => (getPlace(channels)?.width ?? 0) >= kLeastWidthForDuration && !isActiveRegion(channels),
  );
  if (!isShown) return null;
  return (
    <Overlay ref={placeOnSelection(lanes)}>
      <LaneSelection lanes={lanes} left={0} width={kLeastWidthForDuration} />
    </Overlay>
  );
});

const Overlay = styled.div`
  position: absolute;
  top: 0;
  left: 0;
  pointer-events: none;

  /* The ground lies under the traces already. */
  & > * {
    inset: 0 !important;
    width: auto !important;
    border: 0;
    background: none;
  }
`;

const Ground = styled.div<{ $isBare: boolean }>`
  position: absolute;
  top: 0;
  left: 0;
  box-sizing: border-box;
  border: solid ${({ theme }) => theme.selectionEdge};
  border-width: 0 1px;
  background: ${({ theme, $isBare }) => !$isBare && theme.selectionFill};
`;
