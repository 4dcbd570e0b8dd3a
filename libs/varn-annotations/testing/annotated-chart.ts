/** A small chart with the program's own annotations, whose recording is the project's, and a sidebar that shows properties. */
import 'libs/varn-recordings/all-recording-parts';
import type { TestEngine } from 'engine/testing/start-engine';
import { openSmallChart, type SmallChart } from 'libs/varn-channels/testing/small-chart';
import { setGlobalProjectInstance } from 'libs/varn-project/project-access';
import { ActiveProperties } from 'libs/varn-state/active-properties';
import { kAnnotationPropertiesId, type UIStore } from 'libs/varn-state/ui-store';
import { setUIStore } from 'libs/varn-state/ui-store-access';
import { cast, partialImpl } from 'libs/varn-testing/partial-impl';
import type { StandardAnnotations } from '../standard-annotations';

export interface AnnotatedChart extends SmallChart {
  annotations: StandardAnnotations;
  activeProperties: ActiveProperties;
  /**
   * Samples for the given time and stops again, so that further data can be added after the chart
   * is open.
   */
  record(seconds: number): Promise<void>;
}

/** Two blocks of 2000 ticks. */
export async function openAnnotatedChart(engine: TestEngine): Promise<AnnotatedChart> {
  // Code that reads `window` also has to run where the environment has none; one that exists is
  // kept.
  cast<{ window: unknown }>(globalThis).window ??= globalThis;
  const activeProperties = new ActiveProperties();
  setUIStore(
    partialImpl<UIStore>({
      persistentStore: { activeProperties },
      // A getter, so that each reading gives the current id. A plain value would stay what it was
      // when the store was made, and `active` would not follow the sidebar.
      get idOfActiveProperties() {
        return activeProperties.id;
      },
      showAnnotationPropertiesInSidebar: () => activeProperties.set(kAnnotationPropertiesId),
      showActiveChartViewPropertiesInSidebar: () => activeProperties.set('Default'),
    }),
  );
  const chart = await openSmallChart(engine);
  const record = async (seconds: number) => {
    await chart.run.sample(true);
    // The engine's clock is moved by hand, so the length does not depend on how long the test
    // takes.
    await engine.clock.advance(seconds);
    await chart.run.sample(false);
  };
  // Two seconds make a block of 2000 ticks, so 1000 ticks stand for one second.
  await record(2);
  await record(2);
  // Knows the chart's own dataset id; another finds no recording.
  const get = (id: string) => (id === chart.dataset.id ? chart.recording : undefined);
  setGlobalProjectInstance({ recordings: { get }, getProjectModelById: () => undefined });
  const annotations = chart.dataset.annotations.unwrap() as StandardAnnotations;
  return { ...chart, annotations, activeProperties, record };
}
