import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { Channels } from '../channels';
import { LaneSelection } from './lane-selection';
import { getSelectionPlace } from './selection-place';

type SelectedLanes = Pick<Channels, 'blocksView' | 'dataset' | 'lanes' | 'selection' | 'widthPixels'>;

/** The time selection, over all from the first to the last of its lanes. It fills its container. */
export const LanesSelection = observer(function LanesSelection({
  lanes,
  className,
}: {
  lanes: SelectedLanes;
  className?: string;
}) {
  const place = getSelectionPlace(lanes);
  return <Container className={className}>{place && <LaneSelection {...place} lanes={lanes} interactive />}</Container>;
});

const Container = styled.div`
  position: absolute;
  inset: 0;
  pointer-events: none;
`;
