import type { ScrollDirection } from 'libs/blocks-view/calc-scroll';
import type { ChannelsAnnotations } from 'libs/varn-channels/annotations/channels-annotations';
import { kAllLanes } from 'libs/varn-channels/channels-constants';
import { hasChannelsInteractivity } from 'libs/varn-channels/interactivity/with-channels-interactivity';
import { setDragCursor } from 'libs/varn-channels/layout/drag-cursor';
import { observer } from 'mobx-react-lite';
import { withLanesEvents } from '../with-lanes-events';
import { AnnotationBar, type AnnotationBarProps } from './annotation-bar';

/** The container of the events has the class. */
const AnnotationBarWithEvents = withLanesEvents()(({ className: _, ...props }: AnnotationBarProps) => (
  <AnnotationBar {...props} />
));
export const kPreviewClusterPadPixels = 2;

/** What can be dragged in the bar: the active annotation, or else a selection over all lanes. */
function getDragHandlers(model: ChannelsAnnotations) {
  const interactive = hasChannelsInteractivity(model.lanes) ? model.lanes : undefined;
  return {
    onDragStart(x: number): boolean {
      const actor = interactive?.beginDrag(x, kAllLanes, false);
      if (actor) setDragCursor(actor);
      return actor !== undefined;
    },
    // Wherever the pointer is, it is in no lane.
    onDrag: (x: number) => void interactive?.drag(x, kAllLanes),
    onDragFinish(clickedAt?: { x: number }) {
      interactive?.endDrag(clickedAt && { x: clickedAt.x, y: kAllLanes });
      setDragCursor();
    },
    onAutoscroll: (direction: ScrollDirection) => model.autoScroll(direction),
  };
}

/** The bar of a chart. */
export const InteractiveAnnotationBar = observer(function InteractiveAnnotationBar(props: AnnotationBarProps) {
  const { model } = props;
  return (
    <AnnotationBarWithEvents
      {...props}
      {...getDragHandlers(model)}
      lanes={model.lanes}
      onMouseDown={x => model.selectAnyAnnotationAtPosition(x)}
      onMouseClick={(_event, x, y) => model.onMouseClicked(x, y, true, true)}
      onDoubleClick={x => model.doubleClick(x)}
    />
  );
});

/** The bar of a preview, in which annotations are neither chosen nor made. */
export const InteractivePreviewAnnotationBar = observer(function InteractivePreviewAnnotationBar(
  props: Omit<AnnotationBarProps, 'clusterPadPixels'>,
) {
  const { lanes } = props.model;
  if (!hasChannelsInteractivity(lanes)) return null;
  return (
    <AnnotationBarWithEvents
      {...props}
      {...getDragHandlers(props.model)}
      clusterPadPixels={kPreviewClusterPadPixels}
      lanes={lanes}
    />
  );
});
