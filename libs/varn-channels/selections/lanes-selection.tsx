import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { Channels } from '../channels';
import { LaneSelection } from './lane-selection';

type SelectedLanes = Pick<Channels, 'blocksView' | 'dataset' | 'lanes' | 'selection' | 'widthPixels'>;

/** The time selection, over all from the first to the last of its lanes. It fills its container. */
export const LanesSelection = observer(function LanesSelection({
  lanes,
  className,
}: {
  lanes: SelectedLanes;
  className?: string;
}) {
  const place = getPlace(lanes);
  return <Container className={className}>{place && <LaneSelection {...place} lanes={lanes} interactive />}</Container>;
});

function getPlace({ selection, blocksView, lanes: shown }: SelectedLanes) {
  if (!selection) return undefined;
  const left = blocksView.tickPosToClientPix(selection.leftTickPos);
  const width = Math.max(1, Math.abs(blocksView.tickPosToClientPix(selection.rightTickPos) - left));
  if (left + width < 0 || left > blocksView.width) return undefined;
  const selected = new Set(selection.channelsInSelection.map(({ id }) => id));
  const lanes = shown.filter(({ descriptorId }) => selected.has(descriptorId));
  const top = Math.min(...lanes.map(({ internalTopPixel }) => internalTopPixel));
  const bottom = Math.max(...lanes.map(lane => lane.internalTopPixel + lane.internalDataHeight));
  return Number.isFinite(bottom - top) ? { left, width, top, height: bottom - top } : undefined;
}

const Container = styled.div`
  position: absolute;
  inset: 0;
  pointer-events: none;
`;
