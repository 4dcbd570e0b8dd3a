import { action } from 'mobx';
import type { ChannelsAnnotations } from '../annotations/channels-annotations';
import { Channels } from '../channels';
import type { InteractiveRegions } from './with-standard-channels-regions';

/** Lanes with all that the pointer reaches in them. All models of lanes derive from it. */
export class LaidOutChannels extends Channels {
  declare readonly regions?: InteractiveRegions | undefined;

  /** Lanes that were stored while their recording was nothing but settings get their annotations now. */
  @action override setDependencies(...dependencies: Parameters<Channels['setDependencies']>): void {
    const annotations = dependencies[0].annotations.unwrapOrUndefined();
    if (this.created && annotations) this.state.annotations ??= this.makeAnnotations(annotations);
    super.setDependencies(...dependencies);
  }

  /** As the building block of annotations makes them. */
  override get annotations(): ChannelsAnnotations | undefined {
    return super.annotations as ChannelsAnnotations | undefined;
  }
}
