/*
 * Moves the lanes to the stretch of time that a cluster covers, as a step that can be undone. The
 * constructor records both places, the range and active annotation in force now and those to go
 * to, and do and undo hand one or the other to the same method of the lanes. So the action has to
 * be built before the view moves.
 */
import type { TickPosition } from 'libs/chart-dataset/types';
import { NavigationUserAction } from 'libs/undohistory/navigation-history';
import type { AnnotationCluster } from './annotation-cluster';
import type { LaneAnnotation } from './annotation-store';
import type { ChannelsAnnotations } from './channels-annotations';

interface ZoomToClusterInputs {
  lanesAnnotations: ChannelsAnnotations;
  cluster: AnnotationCluster;
  /** Chosen from the cluster. */
  activeAnnotation?: LaneAnnotation | undefined;
}

/** Shows the annotations of a cluster apart. */
export class ZoomToClusterAction extends NavigationUserAction {
  readonly lanesAnnotations: ChannelsAnnotations;
  readonly activeAnnotation: LaneAnnotation | undefined;
  readonly originalActiveAnnotation: LaneAnnotation | undefined;
  /** Absent in a view that does not scroll. */
  readonly originalLeftPos: TickPosition | undefined;
  readonly originalRightPos: TickPosition | undefined;
  readonly clusterLeftPos: TickPosition;
  readonly clusterRightPos: TickPosition;

  constructor({ lanesAnnotations, cluster, activeAnnotation }: ZoomToClusterInputs) {
    super();
    const { blocksView, annotations } = lanesAnnotations;
    this.lanesAnnotations = lanesAnnotations;
    this.activeAnnotation = activeAnnotation;
    this.originalActiveAnnotation = annotations.active;
    // Clones, so that the stored range shares no position object with the view that is about to
    // move.
    this.originalLeftPos = blocksView.scrollable?.leftTickPos.clone();
    this.originalRightPos = blocksView.scrollable?.rightTickPos.clone();
    // Turned into ticks at once, because a pixel stands for another time after the zoom; a
    // repeated do still reaches the same place.
    this.clusterLeftPos = blocksView.virtualPixToTickPos(cluster.leftPixel).clone();
    this.clusterRightPos = blocksView.virtualPixToTickPos(cluster.rightPixel).clone();
  }

  do(): void {
    this.lanesAnnotations.zoomToCluster(this.clusterLeftPos, this.clusterRightPos, this.activeAnnotation);
  }
  undo(): void {
    this.lanesAnnotations.zoomToCluster(this.originalLeftPos, this.originalRightPos, this.originalActiveAnnotation);
  }
}
