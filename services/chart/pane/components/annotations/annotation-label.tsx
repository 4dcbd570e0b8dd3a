import type { ChannelsAnnotations } from 'libs/varn-channels/annotations/channels-annotations';
import type { ChannelView } from 'libs/varn-channels/channel-view';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { Box } from 'services/trace-trackers/label-places';
import { kMaxNameWidth, NameOverData } from '../name-over-data';
import { getAnnotationColor, type ShownAnnotation, shown } from './shown-annotation';

const kTextHeightApprox = 12;
/** From the line. */
const kGap = 6;
/** In pixels, rather too many. */
const kLetterWidth = 7;
const kNameHeight = 19;

/** The lane under the pointer, when the annotation there has its name beside its line. */
function getLaneOfName({
  hoveredAnnotation,
  hoveredAnnotationLane: lane,
}: ChannelsAnnotations): ChannelView | undefined {
  const isNamed = hoveredAnnotation && shown(hoveredAnnotation).name;
  return isNamed && lane && hoveredAnnotation.signalSet.intersects(lane.signalIds) ? lane : undefined;
}

const isNameAtLeft = (lineX: number, viewWidth: number): boolean => lineX > viewWidth - kMaxNameWidth / 2;
const getTopInStretch = (lane: ChannelView): number => (lane.height ?? 0) / 2 - kTextHeightApprox;

/** What the name takes of the lanes, once for each stretch of its line. */
export function getNamesBesideLine(model: ChannelsAnnotations): Box[] {
  const { hoveredAnnotation: annotation } = model;
  const lane = getLaneOfName(model);
  const positions = lane && annotation && model.getPositionsForAnnotation(annotation);
  if (!positions) return [];
  const width = Math.min(kMaxNameWidth, shown(annotation).name.length * kLetterWidth + 12);
  const x = positions.left;
  const left = isNameAtLeft(x, model.blocksView.width) ? x - kGap - width : x + kGap;
  return positions.verticals.map(stretch => {
    const top = (stretch.top ?? 0) + getTopInStretch(lane);
    return { left, right: left + width, top, bottom: top + kNameHeight };
  });
}

interface AnnotationLabelProps {
  model: ChannelsAnnotations;
  /** The one under the pointer. */
  annotation: ShownAnnotation;
}

/** The name beside the line while the pointer is on it, in a lane of the annotation's own signals. */
export const AnnotationLabel = observer(function AnnotationLabel({ model, annotation }: AnnotationLabelProps) {
  const lane = getLaneOfName(model);
  if (!lane) return null;
  const isAtLeft = isNameAtLeft(model.getPositionsForAnnotation(annotation)?.left ?? 0, model.blocksView.width);
  return (
    <Name
      style={{
        top: getTopInStretch(lane),
        [isAtLeft ? 'right' : 'left']: kGap,
        borderColor: getAnnotationColor(annotation),
      }}
    >
      {annotation.name}
    </Name>
  );
});

const Name = styled(NameOverData)`
  position: absolute;
  padding: 1px 5px 2px;
`;
