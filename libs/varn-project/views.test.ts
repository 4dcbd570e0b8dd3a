import type { FlowedPanels } from 'libs/varn-layout/flowed-panels';
import { makeProjectFilePath } from 'libs/varn-projects/projects-util';
import { useMockProjectSys as runWithoutEngine } from 'libs/zorbel';
import { getHost } from 'shell/host/current-host';
import { beforeEach, expect, test } from 'vitest';
import type { ProjectEvent } from './project-events';
import { ProjectImpl } from './project-impl';
import { SingleViewHost } from './single-view-host';
import { openTestWindow } from './testing/test-window';

const { history, setServices } = openTestWindow();
runWithoutEngine();
const path = makeProjectFilePath(`${getHost().facts.documents}/Study`, 'Study');
const calls: string[] = [];

class Host extends SingleViewHost {
  readonly canToggleViewVisible = true;
  readonly name: string;
  shown = 'first';

  constructor(readonly viewType: string) {
    super();
    this.name = viewType;
  }
  createViewModel() {
    const { shown } = this;
    return { getDefaultLayoutRules: () => ({ order: 2 }), suspend: () => calls.push(`suspend ${shown}`) };
  }
  createViewComponent() {
    return () => null;
  }
  override onViewBecameVisible(makeActive: boolean): void {
    calls.push(`${this.shown} is shown ${makeActive}`);
  }
  override onViewClosed(): void {
    calls.push('closed');
  }
  onEvent({ type }: ProjectEvent): void {
    if (type === 'ActiveItemDidClose') calls.push(`${this.viewType} told`);
  }
}

const withHosts = (...ids: string[]) =>
  setServices({ models: ids.map(id => ({ id, modelFactory: () => new Host(id) })) });
const leaves = ({ layout }: ProjectImpl) =>
  (layout.main.getById('views-layout') as FlowedPanels).panels.map(({ id }) => id);
const reopen = async (project: ProjectImpl) => {
  const again = ProjectImpl.read(path, JSON.parse(JSON.stringify(project.write())));
  await again.init(path);
  return again;
};

beforeEach(() => {
  withHosts('Chart', 'Table');
  calls.length = 0;
});

test('a view is shown and hidden with undo, and its model may replace it in its place', async () => {
  const project = new ProjectImpl(path);
  await project.init(path);
  const chart = project.getProjectModelById('Chart') as Host;
  chart.uaSetViewVisible(true);
  expect([chart.viewVisible, leaves(project)]).toEqual([true, ['Chart']]);
  const place = project.views.getLayoutById('Chart');
  chart.shown = 'second';
  chart.setViewVisible(true, false);
  expect(project.views.getLayoutById('Chart')).toBe(place);
  history.undo();
  expect([chart.viewVisible, leaves(project)]).toEqual([false, []]);
  const closing = ['suspend second', 'Chart told', 'Table told', 'closed'];
  expect(calls).toEqual(['first is shown true', 'suspend first', 'second is shown false', ...closing]);
});

test('views that were shown come back, also after a program that does not have them', async () => {
  const project = new ProjectImpl(path);
  await project.init(path);
  for (const id of ['Chart', 'Table']) (project.getProjectModelById(id) as Host).setViewVisible(true);
  project.views.add({ name: 'Generators', layoutRules: { order: 1 } });
  expect([leaves(project), [...project.views.wrappedViews.keys()]]).toEqual([
    ['Generators', 'Chart', 'Table'],
    ['Generators'],
  ]);
  project.views.closeByKey('Generators', true);

  withHosts('Chart');
  const older = await reopen(project);
  expect(leaves(older)).toEqual(['Chart']);
  withHosts('Chart', 'Table');
  expect(leaves(await reopen(older))).toEqual(['Chart', 'Table']);
});
