/** The time selection in the lanes: its ground under the traces, and over them how long it is. Both move with every frame. */

import { TickPositionHelpers } from 'libs/chart-dataset/types';
import type { Channels } from 'libs/varn-channels/channels';
import { getLeastWidthForDuration, SelectionDurationLabel } from 'libs/varn-channels/selections/lane-selection';
import { getSelectionPlace, partInView, type SelectionPlace } from 'libs/varn-channels/selections/selection-place';
import { ChannelsRegions } from 'libs/varn-regions/lanes-regions';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { placedBy } from '../placed-by';
import { useComputed } from '../use-computed';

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

const placeOn = (getPlace: (lanes: Channels) => SelectionPlace | undefined, lanes: Channels) =>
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
  return <Ground ref={placeOn(getSelectionPlace, lanes)} $isBare={isBare} />;
});

/** In the middle of what is seen of the selection. */
export const SelectionDuration = observer(function SelectionDuration({ lanes }: { lanes: Channels }) {
  const leastWidth = useComputed(lanes, getLeastWidthForDuration);
  const isOfRegion = useComputed(lanes, isActiveRegion);
  if (isOfRegion) return null;
  const getPlace = () => {
    const place = getSelectionPlace(lanes);
    const seen = place && partInView(place, lanes.blocksView.width);
    return seen && seen.width >= leastWidth ? seen : undefined;
  };
  return (
    <Overlay ref={placeOn(getPlace, lanes)}>
      <SelectionDurationLabel lanes={lanes} />
    </Overlay>
  );
});

const Overlay = styled.div`
  position: absolute;
  top: 0;
  left: 0;
  pointer-events: none;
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
