/*
 * Draws the strip of annotation heads above the lanes and makes the whole strip a drop target for
 * the delta reference. The model splits what is in view into single annotations and clusters; each
 * gets a head, and the active annotation is taken out of the singles to be drawn by itself after
 * all others. Heads get a function for their place rather than a number, so the bar need not
 * render again when the view scrolls. A drop goes to the delta carried by the dragged item, not to
 * the bar's own model.
 */
import { dropTarget } from 'libs/components/hoc/drop-target';
import type { LaneAnnotation } from 'libs/varn-channels/annotations/annotation-store';
import type { ChannelsAnnotations } from 'libs/varn-channels/annotations/channels-annotations';
import { DeltaPreview } from 'libs/varn-delta/components/delta-preview';
import { deltaDropSupport } from 'libs/varn-delta/delta-drag-item';
import { HelpContent, hoverHelp } from 'libs/varn-help/index';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { addAllChannelAnnotation } from '../../chart-pane-help';
import { kAnnotationBarHeight, kTimeAxisHeight } from '../time-axis/time-axis-constants';
import { AnnotationClusterHead } from './annotation-cluster-head';
import { AnnotationHead } from './annotation-head';
import type { AnnotationLabelState } from './label-space';
import { shown } from './shown-annotation';

export interface AnnotationBarProps {
  model: ChannelsAnnotations;
  /** Off: only the active one shows. */
  showAnnotations: boolean;
  annotationLabelState: AnnotationLabelState;
  /** Added at each side of the head of a cluster. */
  clusterPadPixels: number;
  className?: string;
}

/** The heads of all annotations in view, in a strip whose pixels are those of the lanes below it. */
export const AnnotationBar = observer(function AnnotationBar(props: AnnotationBarProps) {
  const { model, showAnnotations, annotationLabelState, clusterPadPixels, className } = props;
  const { active, blocksView } = model;
  // Without the filter the active annotation would have two heads, since it is drawn again at the
  // end. With Grip, Release and an unnamed one, Grip active, the order is Release, unnamed, Grip.
  const individual = showAnnotations ? model.visibleIndividualAnnotations.filter(({ id }) => id !== active?.id) : [];
  const clusters = showAnnotations ? model.visibleAnnotationClusters : [];
  // The tick position is read when x is called, not while the bar renders.
  const head = (annotation: LaneAnnotation) => (
    <AnnotationHead
      key={annotation.id}
      annotation={shown(annotation)}
      annotationsModel={model}
      x={() => blocksView.tickPosToClientPix(annotation.tickPos)}
      annotationLabelState={annotationLabelState}
    />
  );
  return (
    <DroppableBar className={className} model={model}>
      {individual.map(head)}
      {clusters.map((cluster, index) => (
        <AnnotationClusterHead
          // biome-ignore lint/suspicious/noArrayIndexKey: clusters have nothing else that stays
          key={index}
          cluster={cluster}
          annotationsModel={model}
          clusterPadPixels={clusterPadPixels}
        />
      ))}
      {active && head(active)}
    </DroppableBar>
  );
});

interface DroppableBarProps {
  model: ChannelsAnnotations;
  /**
   * Not optional, so that a caller cannot forget it: it travels with the rest props to DropTarget.
   */
  className: string | undefined;
  children: ReactNode;
}

/** Takes the delta reference, for all channels. */
const DroppableBar = ({ model, ...rest }: DroppableBarProps) => (
  <DropTarget
    {...rest}
    supportsDropForItem={deltaDropSupport}
    getDragOverPrompt={(operation, mouseX) =>
      deltaDropSupport(operation) && (
        <DeltaPreview
          blocksView={operation.item.blocksView}
          channel={model.lanes}
          mouseX={mouseX}
          offsetY={kTimeAxisHeight + kAnnotationBarHeight}
        />
      )
    }
    dragDrop={({ clientX, currentTarget }, operation) => {
      // Narrows the item's type as well; a drag of another kind ends here without effect.
      if (!deltaDropSupport(operation)) return;
      const { blocksView, delta } = operation.item;
      // The pointer is counted from the left edge of the bar: at 40 pixels, with ten ticks to a
      // pixel, the reference goes to tick 400. No channel is passed, which leaves the reference
      // without one.
      void delta.uaSetPosition(blocksView.clientPixToTickPos(clientX - currentTarget.getBoundingClientRect().left));
    }}
  />
);

export const AnnotationBarHelpContent = () => (
  <HelpContent
    title="Annotations"
    content={[
      { icon: 'click', content: 'Click to select an annotation.' },
      { icon: 'drag-horizontal', content: 'Drag the selected annotation to move it.' },
      addAllChannelAnnotation,
    ]}
  />
);

/** Above the lanes, over which names may hang. Nothing shows left or right of it. */
const Strip = styled.div`
  position: relative;
  z-index: 1;
  height: ${kAnnotationBarHeight}px;
  overflow-x: clip;
`;

/**
 * Made once at load; made during a render, it would be a new component type each time and React
 * would mount the bar afresh.
 */
const DropTarget = dropTarget()((props: React.ComponentProps<typeof Strip>) => (
  <Strip {...props} data-testid="annotation-bar" {...hoverHelp(<AnnotationBarHelpContent />)} />
));
