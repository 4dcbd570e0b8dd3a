/*
 * Reads the stored views with their layout, and takes the chart views out of the list when a
 * version 1 document is upgraded. The upgrade takes the open recording's id from the first chart
 * view and rebuilds the layout from the default rules of the views. From then on the id stands in
 * the state by itself, and project events keep it in step when a dataset gets a new id.
 */
import { Persistable } from 'libs/persistence/persistable';
import { persistableClass } from 'libs/persistence/persistable-class';
import { objectNoRefs, objectOrRef } from 'libs/persistence/references';
import { varnSerializable } from 'libs/persistence/varn-serializable';
import { list } from 'libs/serialiser/prop-types';
import { current, type LayoutRules } from '../current-models';
import type { ProjectEvent } from './legacy-project';
import type { LegacySerialiserSubjectSet } from './legacy-subject-set';

const kChartViewId = 'Chart';
const kChartViewPanelIndex = 0;
const kViewLayoutId = 'views-layout';

interface View {
  type: string;
  /** Not of a view whose class is gone. */
  getDefaultLayoutRules?(): LayoutRules;
}

@persistableClass('ChartViewState')
export class LegacySerialiserChartViewState extends Persistable {
  @varnSerializable(objectOrRef()) accessor subjectSet: LegacySerialiserSubjectSet | undefined;
}

@persistableClass('LegacyChartViewImpl')
export class LegacySerialiserLegacyChartViewImpl extends Persistable implements View {
  readonly type = kChartViewId;
  @varnSerializable(objectNoRefs()) accessor state = new LegacySerialiserChartViewState();

  getDefaultLayoutRules(): LayoutRules {
    return { w: 'stretch', h: 'stretch', order: kChartViewPanelIndex, id: kChartViewId };
  }

  get subjectSetRef(): LegacySerialiserSubjectSet | undefined {
    return this.state.subjectSet;
  }
  /**
   * Throws when the state holds no subject set; subjectSetRef gives undefined in that case.
   */
  get subjectSet(): LegacySerialiserSubjectSet {
    const { subjectSet } = this.state;
    if (!subjectSet) throw new Error();
    return subjectSet;
  }
}

@persistableClass('ViewsLayout')
export class LegacySerialiserViewsLayout extends Persistable {
  @varnSerializable() accessor id = kViewLayoutId;
  @varnSerializable(list(objectNoRefs())) accessor panels: unknown[] = [];

  add(leaf: unknown): void {
    this.panels.push(leaf);
  }
}

@persistableClass('ViewsImplState')
export class LegacySerialiserViewsImplState extends Persistable {
  @varnSerializable(list(objectOrRef())) accessor items: View[] = [];
  @varnSerializable(objectNoRefs()) accessor layout = new LegacySerialiserViewsLayout();
  @varnSerializable() accessor openChartViewRecordingId: string | undefined;
}

@persistableClass('Views', [], [{ version: 1 }, { version: 2, upgrade: moveChartViewsOut }])
export class LegacySerialiserViews extends Persistable {
  @varnSerializable(objectNoRefs()) accessor state = new LegacySerialiserViewsImplState();

  onEvent({ type, data }: ProjectEvent): void {
    if (type !== 'DatasetIdChanged' || !data) return;
    // With 'a' open, a change from 'a' to 'c' stores 'c'; a change of some other id leaves the
    // state alone.
    if (this.state.openChartViewRecordingId === data.oldId) this.state.openChartViewRecordingId = data.newId;
  }
}

/** Chart views belong to the chart's project model now. The layout is built anew, the open chart first. */
function moveChartViewsOut({ state }: LegacySerialiserViews): void {
  const { items, layout } = state;
  const isChart = (view: View): view is LegacySerialiserLegacyChartViewImpl => view.type === kChartViewId;
  const chart = items.find(isChart);
  const others = items.filter(view => !isChart(view));
  // Without a chart view the id stays as it was read.
  if (chart) state.openChartViewRecordingId = chart.subjectSet.recordingId;
  layout.id = kViewLayoutId;
  // add only appends, so panels from the old layout would stay beside the new ones if the list
  // were not emptied first.
  layout.panels = [];
  // Items [chart a, other, chart b] are visited as chart a, other. Chart b gets no panel and is
  // not kept in the items either.
  for (const view of chart ? [chart, ...others] : others) {
    // A view without default rules gets no panel but stays in the items.
    const rules = view.getDefaultLayoutRules?.();
    if (rules) layout.add(current('makeLeafLayoutFromRules')(rules));
  }
  state.items = others;
}
