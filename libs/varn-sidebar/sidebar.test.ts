/*
 * Tests the sidebar through whole projects: open creates one or reads it from a record, and the
 * cases then look at the layout, the tabs and the active properties. Services are set before a
 * project is opened, and in one case changed afterwards to see the tabs rebuilt. Error reports
 * gather in one shared array that is emptied before each case. The last case stands apart and
 * reads toolbar records directly.
 */
import { varnDeserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import type { Service } from 'libs/service-api/service-api-interfaces';
import { ProjectImpl } from 'libs/varn-project/project-impl';
import { openTestWindow } from 'libs/varn-project/testing/test-window';
import { makeProjectFilePath } from 'libs/varn-projects/projects-util';
import { kToolbarWidth, ToolbarModel } from 'libs/varn-toolbar/toolbar-model';
import { useMockProjectSys as runWithoutEngine } from 'libs/zorbel';
import { getHost } from 'shell/host/current-host';
import { beforeEach, expect, it, vi } from 'vitest';
import type { SidebarModel } from './sidebar-model';
import './sidebar-model';

const { setServices, reports } = openTestWindow();
runWithoutEngine();

const path = makeProjectFilePath(`${getHost().facts.documents}/Study`, 'Study');
const component = () => null;
const panel = (title: string, priority?: number, more: object = {}) => ({
  id: title,
  title,
  component,
  priority,
  ...more,
});

beforeEach(() => {
  // Emptied in place, since the test window and the cases share this one array.
  reports.length = 0;
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  setServices();
});

const open = async (record?: unknown) => {
  // Both kinds of project need init before their sidebar is examined.
  const project = record ? ProjectImpl.read(path, record) : new ProjectImpl(path);
  await project.init(path);
  return { project, sidebar: project.sidebar as SidebarModel, layout: project.layout };
};
const ids = (panels: readonly { id: string }[]) => panels.map(({ id }) => id);

it('stands in the layout of new and of read projects, with its proportions and without hidden help', async () => {
  const { project, sidebar, layout } = await open();
  expect(ids(layout.main.panels)).toEqual(['toolbar', expect.any(String), 'splitter', 'sidebar']);
  expect(layout.main.panels[0].bounds.w).toBe(kToolbarWidth);
  const parts = ['help-panel', 'panel-area', 'splitter', 'main-panel-area'];
  expect(ids(sidebar.sidebarLayout.panels)).toEqual(parts);
  expect(sidebar.sidebarLayout.bounds.w).toBe(375);

  layout.splitterPanel?.startAdjusting();
  // Far more than the sidebar can give up: its width goes from 375 to the minimum of 220 and stops
  // there.
  layout.splitterPanel?.adjustPos(1000);
  layout.splitterPanel?.finishAdjusting();
  expect(sidebar.sidebarLayout.bounds.w).toBe(220);
  sidebar.setHelpVisible(false);
  // The repeated call checks that hiding help which is already hidden changes nothing.
  sidebar.setHelpVisible(false);

  // The trip through JSON leaves plain data, as a stored project would have.
  const reopened = await open(JSON.parse(JSON.stringify(project.write())));
  expect(reports).toEqual([]);
  expect(ids(reopened.layout.main.panels)).toEqual(ids(layout.main.panels));
  expect(ids(reopened.sidebar.sidebarLayout.panels)).toEqual(parts.slice(1));
  reopened.sidebar.setHelpVisible(true);
  expect(ids(reopened.sidebar.sidebarLayout.panels)).toEqual(parts);
  expect(reopened.sidebar.helpPanelBounds?.y).toBe(0);
  reopened.sidebar.splitter.startAdjusting();
  // Drawn far upwards, the splitter stops where the properties area reaches its minimum height of
  // 200.
  reopened.sidebar.splitter.adjustPos(-1000);
  expect(reopened.sidebar.propertiesArea.panel.layout?.bounds.h).toBe(200);
});

it('is made afresh for a project that has none', async () => {
  const { project } = await open();
  const record = JSON.parse(JSON.stringify(project.write()));
  const [{ panels }] = record.uiPersistentStore.layout.panels;
  // Keeps the first two panels, the toolbar and the one beside it, and drops the splitter and the
  // sidebar, so that onLoad finds no stack.
  panels[0].panels.splice(2);
  record.sidebar = undefined;
  const { sidebar } = await open(record);
  expect(sidebar.sidebarLayout.panels).toHaveLength(4);
});

it('has a tab for each panel of the services, the highest priority first', async () => {
  const dispose = vi.fn();
  // Also returned by a model factory below, which makes it a model of the project that the Groups
  // tab does not own.
  const projectModel = { dispose: vi.fn() };
  const broken = () => {
    throw new Error('broken');
  };
  const services: Omit<Service, 'name'>[] = [
    { sidebarPanels: [panel('History', 70), panel('Groups', 130, { modelProvider: () => projectModel })] },
    { models: [{ id: 'Groups', modelFactory: () => projectModel }] },
    {
      sidebarPanels: [panel('Recordings', 150, { modelProvider: () => ({ dispose }) }), panel('Other', 100), panel('')],
    },
    { sidebarPanels: [panel('Broken', 200, { modelProvider: broken })] },
  ];
  setServices(...services);
  const { sidebar } = await open();
  // Priorities run 150, 130, 100, the default, then 70. The panel with the empty title has no
  // priority and shows as 'Untitled'; Broken would come first with 200 but has no tab.
  expect(sidebar.mainArea.tabTitles).toEqual(['Recordings', 'Groups', 'Other', 'Untitled', 'History']);
  await vi.waitFor(() => expect(reports.join()).toContain("Error displaying 'Broken' in the sidebar"));
  sidebar.mainArea.selectTabWithTitle('History');
  // Cleared so that the next check counts only disposals caused by the rebuild.
  dispose.mockClear();
  setServices(...services, { sidebarPanels: [panel('New', 160)] });
  expect(dispose).toHaveBeenCalled();
  // History was selected before. The rebuild selects New, whose 160 beats the 150 of Recordings.
  expect(sidebar.mainArea.selectedTabTitle).toBe('New');
  projectModel.dispose.mockClear();
  sidebar.makePanels();
  // The tabs were rebuilt, but a model that belongs to the project must survive that.
  expect(projectModel.dispose).not.toHaveBeenCalled();
});

it('shows the active properties', async () => {
  const dispose = vi.fn();
  const properties = (id: string) => ({ id, title: `${id} properties`, component, modelProvider: () => ({ dispose }) });
  setServices({ propertiesPanels: [properties('a'), properties('b')] });
  const { project, sidebar } = await open();
  const { panel: area } = sidebar.propertiesArea;
  const { activeProperties } = project.uiPersistentStore;
  activeProperties.set('a');
  expect(area.tabTitles).toEqual(['a properties']);
  activeProperties.set('b');
  expect(area.tabTitles).toEqual(['b properties']);
  // Both views share one mock, so a single call means that a's model was disposed and b's was not.
  expect(dispose).toHaveBeenCalledOnce();
  activeProperties.set('of no service');
  expect(area.tabTitles).toEqual([]);
  activeProperties.set('a');
  await project.close();
  expect(area.tabTitles).toEqual([]);
});

it('finds the toolbar of earlier versions in the layout', () => {
  const read = (record: object) =>
    varnDeserialize(
      ToolbarModel,
      { _typeId_: 'ToolbarModel', version: 1, objIdx: 0, ...record },
      { persistenceContext: new PersistenceContextImpl() },
    );
  const leaf = { _typeId_: 'LayoutLeafPanel', version: 1, objIdx: 1, id: 'old', w: 50 };
  // Reading raises the version from 1 to 2 and renames the panel, while its width of 50 is kept.
  expect(read({ layout: leaf })).toMatchObject({ version: 2, layout: { id: 'toolbar', w: 50 } });
  expect(read({})).toMatchObject({ version: 2, layout: undefined });
});
