/*
 * Keeps the parts of a chart's lanes in one state object and gives the model access to them. The
 * constructor makes that state with its layout interactivity alone, and onCreate fills in the
 * collection, the blocks view and the annotations later. Until then the first two throw when they
 * are read through the model, while annotations and selection may be undefined at any time.
 */
import type { BlocksView } from 'libs/blocks-view/blocks-view';
import type { Selection } from 'libs/varn-selection/selection';
import { observableRef } from 'mobx';
import type { ChannelsCollection } from './channels-collection';
import type { LanesAnnotations } from './channels-interfaces';
import type { ChannelsLayoutInteractivity } from './layout/channels-layout-interactivity';

/** What a model of the chart stores of its lanes, part by part. */
export class ChannelsState {
  @observableRef accessor collection: ChannelsCollection | undefined;
  @observableRef accessor blocksView: BlocksView | undefined;
  @observableRef accessor annotations: LanesAnnotations | undefined;
  @observableRef accessor selection: Selection | undefined;
  @observableRef accessor layoutInteractivity: ChannelsLayoutInteractivity;

  constructor(layoutInteractivity: ChannelsLayoutInteractivity) {
    this.layoutInteractivity = layoutInteractivity;
  }
}

export abstract class ChannelsPersistable {
  readonly state: ChannelsState;

  constructor() {
    // Runs before the fields of a subclass are initialised, so an override of
    // makeLayoutInteractivity cannot rely on them.
    this.state = new ChannelsState(this.makeLayoutInteractivity());
  }
  abstract makeLayoutInteractivity(): ChannelsLayoutInteractivity;

  /** The model has been given its dataset, now or before it was stored. */
  get created(): boolean {
    return this.state.collection !== undefined && this.state.blocksView !== undefined;
  }
  onCreate(collection: ChannelsCollection, blocksView: BlocksView, annotations?: LanesAnnotations): void {
    // Assigns through the observable accessors. Annotations that are left out become undefined,
    // also where there were some before; the selection and the layout stay as they are.
    Object.assign(this.state, { collection, blocksView, annotations });
  }

  get collection(): ChannelsCollection {
    return existing(this.state.collection);
  }
  get blocksView(): BlocksView {
    return existing(this.state.blocksView);
  }
  get annotations(): LanesAnnotations | undefined {
    return this.state.annotations;
  }
  get layoutInteractivity(): ChannelsLayoutInteractivity {
    return this.state.layoutInteractivity;
  }
  get selection(): Selection | undefined {
    return this.state.selection;
  }
  set selection(selection: Selection | undefined) {
    this.state.selection = selection;
  }
}

function existing<Part>(part: Part | undefined): Part {
  if (part) return part;
  throw new Error('The lanes are used before they have a dataset');
}
