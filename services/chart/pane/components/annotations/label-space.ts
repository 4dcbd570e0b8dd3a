import { makeTickPosition } from 'libs/chart-dataset/types';
import { kAnnotationWidthPixels } from 'libs/varn-channels/annotations/annotation-constants';
import type { LaneAnnotation } from 'libs/varn-channels/annotations/annotation-store';
import type { ChannelsAnnotations } from 'libs/varn-channels/annotations/channels-annotations';
import type { DisplayConfig } from 'libs/varn-channels/display-config';

export type AnnotationLabelState = DisplayConfig['annotationLabelState'];

/** The height of the font for names that run down; for others, a part of one letter. */
export const kMinLabelWidthPixels: Readonly<Record<AnnotationLabelState, number>> = { vertical: 13, horizontal: 3 };
/** For a name with nothing to its right, with the head. */
export const kMaxLabelWidth = 200;

/** The pixels that the name of an annotation has beside its neighbours; none when it is not above 0. */
export function getLabelSpace(
  labelState: AnnotationLabelState,
  annotationsModel: ChannelsAnnotations,
  annotation: LaneAnnotation,
): number {
  const { blocksView } = annotationsModel;
  const pixel = blocksView.tickPosToVirtualPix(annotation.tickPos);
  if (labelState === 'vertical') {
    const left = annotationsModel.getFirstAnnotationToLeftOf(annotation);
    const from = left?.tickPos ?? blocksView.scrollable?.leftTickPos ?? makeTickPosition(0, 0);
    return pixel - blocksView.tickPosToVirtualPix(from);
  }
  const right = annotationsModel.getFirstAnnotationToRightOf(annotation);
  const gap = right ? blocksView.tickPosToVirtualPix(right.tickPos) - pixel : kMaxLabelWidth;
  return gap - kAnnotationWidthPixels;
}
