import { Glyph } from 'libs/components/glyph';
import { localise } from 'libs/localisation/localise';
import type { ChannelsAnnotations } from 'libs/varn-channels/annotations/channels-annotations';
import styled, { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { placedBy } from '../placed-by';
import { useComputed } from '../use-computed';
import { AnnotationLabel } from './annotation-label';
import { LaneAnnotationCluster } from './lane-annotation-cluster';
import { getAnnotationColor, kAnnotationIcon, type ShownAnnotation, shown } from './shown-annotation';

const kActiveAnnotationOpacity = 1;

interface LaneAnnotationsProps {
  model: ChannelsAnnotations;
  /** The lines have handles. */
  interactive?: boolean;
  hideLabels?: boolean;
  showActiveOnly?: boolean;
  showAnnotations: boolean;
  /** Added at each side of the band of a cluster. */
  clusterPadPix: number;
  className?: string;
}

/** The lines of annotations through the lanes of their signals, in pixels of the lanes area. */
export const LaneAnnotations = observer(function LaneAnnotations(props: LaneAnnotationsProps) {
  const { model, interactive, hideLabels, showActiveOnly, showAnnotations, clusterPadPix, className } = props;
  const { active } = model;
  const isActiveAlone = active !== undefined && (showActiveOnly || !showAnnotations);
  // While one is dragged, its copy stands in its place.
  const visible = showAnnotations ? model.visibleIndividualAnnotations : [];
  const single = isActiveAlone ? [active] : visible.map(one => (one.id === active?.id ? active : one));
  const clusters = showAnnotations && !isActiveAlone ? model.visibleAnnotationClusters : [];
  return (
    <Layer className={className}>
      {single.map(annotation => (
        <LaneAnnotation
          key={annotation.id}
          annotation={shown(annotation)}
          annotationsModel={model}
          interactive={interactive}
          hideLabel={hideLabels}
        />
      ))}
      {clusters.map((cluster, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: clusters have nothing else that stays
        <LaneAnnotationCluster key={index} cluster={cluster} annotationsModel={model} clusterPadPix={clusterPadPix} />
      ))}
    </Layer>
  );
});

interface LaneAnnotationProps {
  annotation: ShownAnnotation;
  annotationsModel: ChannelsAnnotations;
  interactive?: boolean | undefined;
  hideLabel?: boolean | undefined;
}

export const LaneAnnotation = observer(function LaneAnnotation(props: LaneAnnotationProps) {
  const { annotation, annotationsModel: model, interactive = false, hideLabel } = props;
  const theme = useTheme();
  // Only the lanes decide on the pieces; the place of the line changes with every frame of a scroll.
  const verticals = useComputed(annotation, () => model.getPositionsForAnnotation(annotation)?.verticals);
  if (!verticals) return null;

  const opacity = model.active === annotation ? kActiveAnnotationOpacity : theme.chartAnnotationHighlightOpacity;
  const color = getAnnotationColor(annotation, opacity);
  const getLeft = () => model.getPositionsForAnnotation(annotation)?.left ?? 0;
  const place = placedBy<HTMLDivElement>(({ style }) => {
    style.transform = `translateX(${Math.floor(getLeft()) + 0.5}px)`;
  });
  return verticals.map(({ top, height }) => (
    <Segment key={top} ref={place} data-testid="chart-annotation" style={{ top, height, color }}>
      <Line
        role="img"
        data-testid="chart-annotation-line"
        aria-label={localise('lane-annotation.annotation', 'annotation')}
        $isDotted={!annotation.canBeMoved}
      />
      {interactive && (
        <>
          <Handle style={{ top: 0 }}>
            <Glyph iconId={kAnnotationIcon} />
          </Handle>
          <Handle style={{ bottom: 0, rotate: '180deg' }}>
            <Glyph iconId={kAnnotationIcon} />
          </Handle>
        </>
      )}
      {!hideLabel && model.hoveredAnnotation === annotation && (
        <AnnotationLabel model={model} annotation={annotation} />
      )}
    </Segment>
  ));
});

/** The pointer belongs to the lanes. */
const Layer = styled.div`
  position: absolute;
  inset: 0;
  overflow: clip;
  pointer-events: none;
`;

const Segment = styled.div`
  position: absolute;
  left: 0;
  width: 1px;
`;

const Line = styled.div<{ $isDotted: boolean }>`
  width: 100%;
  height: 100%;
  background: ${({ $isDotted }) =>
    $isDotted ? 'repeating-linear-gradient(currentColor 0 2px, transparent 2px 5px)' : 'currentColor'};
`;

const kHandleSize = 10;

const Handle = styled.span`
  position: absolute;
  left: ${(1 - kHandleSize) / 2}px;
  font-size: ${kHandleSize}px;
`;
