/** Building blocks of lanes: how they show annotations. */
import type { Constructor } from 'libs/varn-mixins/constructor';
import type { ChannelsOptions } from '../channels-interfaces';
import type { AnnotationStore } from './annotation-store';
import { type AnnotatedLanes, ChannelsAnnotations } from './channels-annotations';

interface HasOptions extends AnnotatedLanes {
  readonly options: Pick<ChannelsOptions, 'showAnnotations'>;
}

export const withStandardChannelsAnnotations =
  () =>
  <Base extends Constructor<HasOptions>>(BaseClass: Base) =>
    class WithStandardChannelsAnnotations extends BaseClass {
      makeAnnotations = (annotations: AnnotationStore): ChannelsAnnotations | undefined =>
        this.options.showAnnotations ? new ChannelsAnnotations(this, annotations) : undefined;
    };

/** An overview does not scroll, so that all annotations of its lanes are in view. */
export const withOverviewChannelsAnnotations = withStandardChannelsAnnotations;
