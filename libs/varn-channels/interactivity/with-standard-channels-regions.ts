/** Regions stand above this library: the module that shows them in lanes gives the way to do so here as it loads. */
import type { Constructor } from 'libs/varn-mixins/constructor';
import type { Channels } from '../channels';
import type { LanesRegions } from '../channels-interfaces';
import type { DragActor } from '../layout/drag-cursor';

/** The regions of a recording as its lanes show them and the pointer moves them. */
export interface InteractiveRegions extends LanesRegions {
  readonly regions: LanesRegions['regions'] & { readonly currentRegion?: object | undefined };
  /** None while another region is dragged. */
  readonly activeRegion?: object | undefined;
  beginDrag(x: number, y: number): DragActor | undefined;
  /** Without the event only the edge of a region moves. Answers whether anything did. */
  drag(x: number, y: number, event?: unknown): boolean;
  endDrag(): void;
  onDoubleClick(x: number, y: number): boolean;
}

type RegionsMaker = (lanes: Channels) => InteractiveRegions | undefined;

let makeLanesRegions: RegionsMaker = () => undefined;

/** The returned function brings the way before back. */
export function setLanesRegionsMaker(maker: RegionsMaker): () => void {
  const before = makeLanesRegions;
  makeLanesRegions = maker;
  return () => {
    makeLanesRegions = before;
  };
}

export const withStandardChannelsRegions =
  () =>
  <Base extends Constructor<Channels>>(BaseClass: Base) =>
    class WithStandardChannelsRegions extends BaseClass {
      override readonly regions = makeLanesRegions(this);
      override makeRegions(): InteractiveRegions | undefined {
        return makeLanesRegions(this);
      }
    };
