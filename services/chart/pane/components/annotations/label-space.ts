import { makeTickPosition } from 'libs/chart-dataset/types';
import { kAnnotationWidthPixels } from 'libs/varn-channels/annotations/annotation-constants';
import type { LaneAnnotation } from 'libs/varn-channels/annotations/annotation-store';
import type { ChannelsAnnotations } from 'libs/varn-channels/annotations/channels-annotations';
import type { DisplayConfig } from 'libs/varn-channels/display-config';
import type { Box } from 'services/trace-trackers/label-places';
import { shown } from './shown-annotation';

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

/** Of names that run down, with their distance from the line. */
const kHangingWidth = 13;
const kHangingGap = 2;
const kHangingLetterHeight = 6;

/** What the names that hang from the top of the view take of the lanes. */
export function getHangingNames(model: ChannelsAnnotations, viewTop: number): Box[] {
  const heads = new Set(model.visibleIndividualAnnotations);
  if (model.active) heads.add(model.active);
  return [...heads].flatMap(annotation => {
    const { name } = shown(annotation);
    if (!name || getLabelSpace('vertical', model, annotation) < kMinLabelWidthPixels.vertical) return [];
    const right = model.blocksView.tickPosToClientPix(annotation.tickPos) - kHangingGap;
    const bottom = viewTop + 11 + name.length * kHangingLetterHeight;
    return [{ left: right - kHangingWidth, right, top: viewTop, bottom }];
  });
}
