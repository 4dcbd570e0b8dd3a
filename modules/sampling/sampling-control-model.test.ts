import { is } from 'libs/factory/index';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { expect, test } from 'vitest';
import { SamplingControlModel } from './sampling-control-model';
import { ISamplingControlWidget } from './sampling-control-widget';

const component = () => null;
for (const [name, priority] of [
  ['B', 20],
  ['A', 10],
  ['C', 20],
] as const) {
  @is(ISamplingControlWidget)
  class Widget {
    readonly name = name;
    readonly priority = priority;
    readonly component = component;
  }
  void Widget;
}

const project = {} as FullProject;

test('lists the widgets by priority, and remembers the hidden ones in the order in which they were hidden', () => {
  const model = SamplingControlModel.create(project);
  expect(model.widgets.map(({ name }) => name)).toEqual(['A', 'B', 'C']);
  for (const name of ['B', 'C', 'A', 'C']) model.toggleWidgetVisibility(name);
  const stored = { hiddenWidgets: ['B', 'A'], _typeId_: 'Sampling Control' };
  expect(model.write()).toEqual(stored);

  const again = SamplingControlModel.read(project, { ...stored, later: 1 });
  expect([again.write(), SamplingControlModel.currentInstance]).toEqual([stored, again]);
  expect(() => SamplingControlModel.read(project, { ...stored, hiddenWidgets: [1] })).toThrow();
});
