import type { ChannelsAnnotations } from 'libs/varn-channels/annotations/channels-annotations';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { getAnnotationColor, type ShownAnnotation } from './shown-annotation';

const kTextHeightApprox = 12;
const kMaxNameWidth = 200;
/** From the line. */
const kGap = 6;

interface AnnotationLabelProps {
  annotationsModel: ChannelsAnnotations;
  annotation: ShownAnnotation;
  /** Of the line, in pixels of the view. */
  annotationLeft: number;
  interactive?: boolean;
}

/** The name beside the line while the pointer is on it, in a lane of the annotation's own signals. */
export const AnnotationLabel = observer(function AnnotationLabel(props: AnnotationLabelProps) {
  const { annotationsModel: model, annotation, annotationLeft } = props;
  const { hoveredAnnotation, hoveredAnnotationLane: lane, blocksView } = model;
  if (!hoveredAnnotation || !lane || !annotation.name) return null;
  if (!annotation.signalSet.intersects(lane.signalIds)) return null;
  const isAtLeft = annotationLeft > blocksView.width - kMaxNameWidth / 2;
  return (
    <Name
      style={{
        top: (lane.height ?? 0) / 2 - kTextHeightApprox,
        [isAtLeft ? 'right' : 'left']: kGap,
        borderColor: getAnnotationColor(annotation),
      }}
    >
      {annotation.name}
    </Name>
  );
});

const Name = styled.span`
  position: absolute;
  max-width: ${kMaxNameWidth}px;
  padding: 1px 5px 2px;
  overflow: hidden;
  border: 1px solid;
  border-radius: 2px;
  background: ${({ theme }) => theme.popupBackground};
  color: ${({ theme }) => theme.textColor(3)};
  font-size: 11px;
  line-height: 14px;
  text-overflow: ellipsis;
  white-space: nowrap;
`;
