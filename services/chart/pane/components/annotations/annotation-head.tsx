import { Glyph } from 'libs/components/glyph';
import { kAnnotationWidthPixels } from 'libs/varn-channels/annotations/annotation-constants';
import type { ChannelsAnnotations } from 'libs/varn-channels/annotations/channels-annotations';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { placedBy } from '../placed-by';
import { kAnnotationBarHeight, kTimeAxisHeight } from '../time-axis/time-axis-constants';
import { useComputed } from '../use-computed';
import { type AnnotationLabelState, getLabelSpace, kMinLabelWidthPixels } from './label-space';
import { getAnnotationColor, kAnnotationIcons, type ShownAnnotation } from './shown-annotation';

interface AnnotationHeadProps {
  annotation: ShownAnnotation;
  annotationsModel: ChannelsAnnotations;
  /** Where it stands, in pixels of the view. It changes with every frame of a scroll, and nothing is drawn anew for it. */
  x(): number;
  annotationLabelState: AnnotationLabelState;
  /** However little room there is. */
  showFullLabels?: boolean;
  hideLabels?: boolean;
}

/** An annotation in the bar above the lanes: its icon, and its name where there is room. */
export const AnnotationHead = observer(function AnnotationHead(props: AnnotationHeadProps) {
  const { annotation, annotationsModel, x, hideLabels } = props;
  const isActive = annotationsModel.active === annotation;
  const state = isActive ? 'active' : 'inactive';
  const place = placedBy<HTMLDivElement>(({ style }) => {
    const left = x();
    style.transform = `translateX(${left}px)`;
    style.zIndex = String(Math.floor(left));
  });
  return (
    <Head
      ref={place}
      data-testid="annotation-head-container"
      $isActive={isActive}
      $canBeMoved={annotation.canBeMoved}
      style={{ color: getAnnotationColor(annotation) }}
    >
      <Marker data-testid={isActive ? 'active-annotation-icon' : 'annotation-icon'}>
        <Glyph iconId={kAnnotationIcons[annotation.source][state]} />
      </Marker>
      {!hideLabels && annotation.name && <HeadLabel key={props.annotationLabelState} {...props} />}
    </Head>
  );
});

const HeadLabel = observer(function HeadLabel(props: AnnotationHeadProps) {
  const { annotation, annotationLabelState: labelState, showFullLabels } = props;
  const width = useComputed(props.annotation, () => {
    const space = getLabelSpace(labelState, props.annotationsModel, annotation);
    if (space < kMinLabelWidthPixels[labelState]) return 'none';
    // The place of the view counts for names that run down: the width would change with every frame.
    return labelState === 'horizontal' ? space : 'any';
  });
  if (width === 'none' && !showFullLabels) return null;
  if (labelState === 'vertical') return <VerticalLabel>{annotation.name}</VerticalLabel>;
  const isLimited = !showFullLabels && typeof width === 'number';
  return <HorizontalLabel style={{ width: isLimited ? width : undefined }}>{annotation.name}</HorizontalLabel>;
});

const kIconSize = 14;

const Head = styled.div<{ $isActive: boolean; $canBeMoved: boolean }>`
  position: absolute;
  top: 0;
  left: ${-kAnnotationWidthPixels / 2}px;
  width: ${kAnnotationWidthPixels}px;
  height: ${kAnnotationBarHeight}px;
  cursor: ${({ $isActive, $canBeMoved }) => ($isActive && $canBeMoved ? 'ew-resize' : 'pointer')};

  & > span:first-child {
    ${({ $isActive, theme }) => $isActive && `stroke: ${theme.foreground}; stroke-width: 2px; paint-order: stroke;`}
  }
`;

const Marker = styled.span`
  display: flex;
  justify-content: center;
  font-size: ${kIconSize}px;

  & .vki {
    stroke: inherit;
    stroke-width: inherit;
    paint-order: inherit;
  }
`;

const HorizontalLabel = styled.span`
  position: absolute;
  top: 0;
  left: ${kAnnotationWidthPixels}px;
  overflow: hidden;
  color: ${({ theme }) => theme.textColor(3)};
  font-size: 11px;
  line-height: ${kAnnotationBarHeight}px;
  text-overflow: ellipsis;
  white-space: nowrap;
`;

/** Hangs from the top of the lanes, left of the line. */
const VerticalLabel = styled.span`
  position: absolute;
  top: ${kAnnotationBarHeight + kTimeAxisHeight + 5}px;
  right: ${kAnnotationWidthPixels / 2 + 2}px;
  padding: 3px 0;
  border-radius: 2px;
  background: ${({ theme }) => theme.textOnDataBackground};
  color: ${({ theme }) => theme.textColor(3)};
  font-size: 11px;
  line-height: 13px;
  white-space: nowrap;
  writing-mode: vertical-rl;
  text-orientation: sideways; /* else letters that are written downwards would stand on their heads */
  transform: rotate(180deg);
  pointer-events: none;
`;
