// @vitest-environment jsdom
import { setErrorDisplay } from 'libs/varn-errors/error-display';
import { setGlobalProjectInstance } from 'libs/varn-project/project-access';
import type { AnyUIStore } from 'libs/varn-state/ui-store-access';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { observable } from 'mobx';
import { expect, onTestFinished, test, vi } from 'vitest';
import { closeTabOnDispose } from './close-tab-on-dispose';
import { HierarchicalPanelAreaModel } from './panel-area-model';
import { PropertiesNavigator } from './properties-navigator';
import {
  allPropertiesPanelPlugins,
  matchingPropertySections,
  type PropertiesPanelPlugin,
  type PropertiesSection,
} from './properties-plugins';
import { titleOf } from './tab-panel-model';
import {
  makePropertiesAreaViewDescriptor,
  makePropertiesViewDescriptor,
  makeTabPanelForPropertiesView,
} from './view-descriptor';
import { isApplyCancellable, withApplyCancel } from './with-apply-cancel';

/**
 * Draws nothing, as these tests look at models and descriptors and not at markup.
 */
const View = () => null;
const project = { name: 'project' };

/**
 * Fields in the second argument win over the defaults, so two plug-ins can share an id and differ
 * in title.
 */
const plugin = (id: PropertiesPanelPlugin['id'], rest: Partial<PropertiesPanelPlugin> = {}): PropertiesPanelPlugin => ({
  id,
  title: `${id} view`,
  component: View,
  ...rest,
});

test('the first plug-in for the id is found, in the order of services', () => {
  const [first, second, third] = [plugin('A'), plugin('B'), plugin('B', { title: 'late' })];
  const plugins = allPropertiesPanelPlugins({
    services: [{ propertiesPanels: [first] }, {}, { propertiesPanels: [second, third] }],
  });
  // Both B plug-ins fit, and the one listed first gives "B view" instead of "late".
  expect(makePropertiesViewDescriptor(project, plugins, {}, 'B')?.title).toBe('B view');
  // Here the id is a function of the metadata: kind "C" makes the plug-in fit.
  const dynamic = plugin(({ kind }: { kind: string }) => kind, {
    title: ({ kind }: { kind: string }) => `The ${kind}`,
  });
  const metadata = { kind: 'C', propertiesId: 'C' };
  const made = makePropertiesViewDescriptor(project, [...plugins, dynamic], metadata, '')!;
  expect(made).toMatchObject({ viewModel: metadata, model: metadata, viewModelId: 'C', component: View });
  const tab = makeTabPanelForPropertiesView({} as never, made)!;
  expect(tab.tabTitle).toBe('The C');
  // The metadata is a plain object that announces no change, so the new title shows that it is
  // worked out when read.
  metadata.kind = 'D';
  expect(tab.tabTitle).toBe('The D');
  expect(() => makePropertiesViewDescriptor(project, plugins, {})).toThrow(
    "Unable to find panel properties. Cannot find a service plugin to display for: 'Unknown'",
  );
});

test('the sidebar finds views by text ids alone, and shows none without a model', () => {
  // Keeps the expected warning out of the output and lets it be counted.
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  const modelProvider = vi.fn(() => project);
  const plugins = [
    plugin(() => 'A'),
    plugin('B'),
    plugin('C', { modelProvider, title: p => (p as typeof project).name }),
  ];
  const find = (id: string) => makePropertiesAreaViewDescriptor(project, plugins, id);
  // A has a function for an id, which is not tried here. B is found by its text but has no
  // provider of a model. Only C yields a view, whose title function gets the provided model.
  expect([find('A'), find('B'), titleOf(find('C')!.title)]).toEqual([undefined, undefined, 'project']);
  // The provider gets the project alone, with no metadata after it.
  expect([modelProvider.mock.calls, warn.mock.calls.length]).toEqual([[[project]], 1]);
  warn.mockRestore();
});

test('sections of all plug-ins, in their order', () => {
  const section = (category: string): PropertiesSection => ({ component: View, category });
  // The middle plug-in has no sections and must leave no gap in the joined list.
  const plugins = [['a', 'b'], [], ['c']].map(names => ({ sectionsForProperties: () => names.map(section) }));
  expect(matchingPropertySections(plugins, {}, 'id').map(({ category }) => category)).toEqual(['a', 'b', 'c']);
});

/** A path of views whose models were made for them, unless the id says that the thing itself is shown. */
function navigate() {
  // Takes the ids of disposed models in order, so a test sees both which views ended and when.
  const disposed: string[] = [];
  const area = new HierarchicalPanelAreaModel();
  const setActivePopup = vi.fn();
  const navigator = new PropertiesNavigator(
    (metadata, id = '') => {
      const model = { dispose: () => disposed.push(id) };
      // For "itself" the metadata is the view model and gets a dispose of its own, so a wrong call
      // to it would show up in the list.
      const viewModel = id === 'itself' ? Object.assign(metadata as object, model) : model;
      // Throws at the first showing, after the descriptor was made without trouble.
      if (id === 'broken') Object.assign(viewModel, { onDidFirstShow: () => expect.fail('no data') });
      const isHandedOn = id === 'itself';
      return id ? { viewModel, title: id, model: metadata, viewModelId: id, component: View, isHandedOn } : undefined;
    },
    undefined,
    () => partialImpl<AnyUIStore>({ setActivePopup }),
  );
  // The navigator gets its area here, before a test can navigate.
  navigator.init(area);
  return { area, navigator, disposed, setActivePopup, go: (id: string) => navigator.navigateTo({}, id) };
}

test('a new view goes to the end of the path, and one on the path is gone back to', () => {
  const { area, go, disposed, navigator } = navigate();
  // The empty id yields no descriptor and adds no tab. The second C is already at the end of the
  // path and is not added again.
  for (const id of ['A', 'B', 'C', '', 'C']) go(id);
  expect(area.tabTitles).toEqual(['A', 'B', 'C']);
  const first = area.tabs[0].model;
  go('A');
  // A keeps its model when it is gone back to, while B and C are disposed in path order.
  expect([area.tabTitles, disposed, area.selectedTabModel]).toEqual([['A'], ['B', 'C'], first]);
  // Refreshing A disposes its model and puts a new one in the same place. X is not on the path, so
  // the second call changes nothing.
  navigator.refreshTab({}, 'A');
  navigator.refreshTab({}, 'X');
  expect([area.tabTitles, disposed]).toEqual([['A'], ['B', 'C', 'A']]);
  expect(area.selectedTabModel).not.toBe(first);
});

test('closing goes back, and from the first view closes the popup', () => {
  const { area, go, navigator, setActivePopup } = navigate();
  for (const id of ['A', 'B']) go(id);
  // With two views the flag has no effect: B closes and A remains. The next call, without the
  // flag, leaves the single view alone.
  navigator.closeActiveTab(true);
  navigator.closeActiveTab(false);
  expect([area.tabTitles, setActivePopup.mock.calls]).toEqual([['A'], []]);
  navigator.closeActiveTab(true);
  // One call without arguments is what closes the popup.
  expect(setActivePopup.mock.calls).toEqual([[]]);
});

test('a view of a signal ends with those opened from it when the signal leaves its channel', () => {
  const { area, go, navigator, setActivePopup } = navigate();
  // An observable set, so that a deletion can be noticed by whoever asked hasSignal in a reaction.
  const signals = observable.set(['Respiration', 'Respiration1']);
  const of = (id: string) => ({ signal: { id }, channelView: { hasSignal: (one: string) => signals.has(one) } });
  go('Channel');
  for (const id of ['Signal', 'Units']) navigator.navigateTo(of('Respiration1'), id);
  // The views are of "Respiration1"; losing the signal with the similar name must not end them.
  signals.delete('Respiration');
  expect(area.tabTitles).toEqual(['Channel', 'Signal', 'Units']);
  signals.delete('Respiration1');
  // Both views of the signal go at once. Channel was opened on metadata without a signal and
  // stays, so the popup does too.
  expect([area.tabTitles, setActivePopup.mock.calls]).toEqual([['Channel'], []]);
});

test('only what was made for a view is disposed with it', () => {
  const { area, go, disposed } = navigate();
  go('itself');
  go('A');
  area.clear();
  // Clearing disposes both tabs, but the model marked as handed on is left out.
  expect(disposed).toEqual(['A']);
});

// Without a provider the metadata is the view's own and is disposed once. A provider that returns
// the same object makes it someone else's, to be left alone.
test.each([
  ['the view owns', undefined, 1],
  ['a provider hands on', (_project: unknown, metadata?: unknown) => metadata as object, 0],
])('of metadata, what %s is disposed with it so many times: %s', (_, modelProvider, times) => {
  const metadata = { propertiesId: 'A', dispose: vi.fn() };
  const made = makePropertiesViewDescriptor(project, [plugin('A', { modelProvider })], metadata);
  makeTabPanelForPropertiesView(navigate().navigator, made!)?.dispose();
  expect(metadata.dispose).toHaveBeenCalledTimes(times);
});

test('a model of the project outlives the view that shows it', () => {
  const dispose = vi.fn();
  const viewModel = { dispose };
  const descriptor = { viewModel, title: 'Stimulator', viewModelId: 'stimulator', component: View };
  const showAndClose = () => makeTabPanelForPropertiesView(navigate().navigator, descriptor)?.dispose();
  // Runs even when an expectation fails, so the global project does not leak into later tests.
  onTestFinished(() => setGlobalProjectInstance());
  // The same view model is first listed among the project's models and then not; only in the
  // second case does closing the view dispose it.
  setGlobalProjectInstance({ models: [viewModel] });
  showAndClose();
  expect(dispose).not.toHaveBeenCalled();
  setGlobalProjectInstance({ models: [] });
  showAndClose();
  expect(dispose).toHaveBeenCalledOnce();
});

test('a view that fails is reported, and everything stays as it was', () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const showNotification = vi.fn();
  const restore = setErrorDisplay({ showNotification });
  const { area, go } = navigate();
  go('A');
  go('broken');
  restore();
  vi.restoreAllMocks();
  expect(area.tabTitles).toEqual(['A']);
  // The second argument of the notification holds the texts, and the details end with the message
  // of the error thrown.
  expect(showNotification.mock.calls[0][1]).toMatchObject({
    title: 'Properties for broken could not be shown',
    details: 'The active properties could not be shown because of an unexpected error: no data',
  });
});

class Edits {
  applied = 0;
  /**
   * Does nothing until applyAsync puts the resolver of its promise here; the same holds for fail.
   */
  finish = () => {};
  fail = () => {};
  apply(): void {
    this.applied++;
  }
  cancel(): void {}
  /**
   * The promise stays open until a test calls finish or fail, which gives time to press other
   * buttons meanwhile.
   */
  applyAsync(): Promise<void> {
    return new Promise((resolve, reject) => {
      this.finish = resolve;
      this.fail = () => reject(new Error('disk full'));
    });
  }
}

function edit() {
  const edits = new (withApplyCancel()(Edits))();
  const closeActiveTab = vi.fn();
  // Hands over the container as a first showing would, so that the edits have something to close.
  edits.onDidFirstShow({ navigateTo: () => undefined, closeActiveTab });
  return { edits, closed: () => closeActiveTab.mock.calls.length };
}

test('the first press of a button decides, and closes the view', async () => {
  const now = edit();
  now.edits.apply();
  now.edits.apply();
  // The second apply neither applies nor closes again.
  expect([now.edits.applied, now.closed()]).toEqual([1, 1]);

  const { edits, closed } = edit();
  const applied = edits.applyAsync();
  // Both presses come while the first is still running. Their promises must settle too, or the
  // wait below would not end.
  const pressedAgain = [edits.applyAsync(), edits.cancelAsync()];
  // Nothing closes before the apply has finished.
  expect(closed()).toBe(0);
  edits.finish();
  await Promise.all([applied, ...pressedAgain]);
  expect(closed()).toBe(1);
  expect([isApplyCancellable(edits), isApplyCancellable({ apply() {} })]).toEqual([true, false]);
});

test('a failed apply leaves the view open, to be tried again', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const { edits, closed } = edit();
  const applied = edits.applyAsync();
  edits.fail();
  await expect(applied).rejects.toThrow('disk full');
  expect(closed()).toBe(0);
  // The failure has freed the buttons again, so cancelling now goes through and closes the view.
  await edits.cancelAsync();
  expect(closed()).toBe(1);
  vi.restoreAllMocks();
});

/** A path of views that close their tab when they are disposed. */
function openPath(...ids: string[]) {
  class Closing {
    dispose(): void {}
  }
  const area = new HierarchicalPanelAreaModel();
  const setActivePopup = vi.fn();
  const navigator = new PropertiesNavigator(
    (metadata, id = '') => {
      // Real mixins are used here, so disposing a model can call back into the navigator that is
      // just closing its tab.
      const viewModel = id === 'edits' ? new (withApplyCancel()(Edits))() : new (closeTabOnDispose()(Closing))();
      return { viewModel, title: id, model: metadata, viewModelId: id, component: View };
    },
    undefined,
    () => partialImpl<AnyUIStore>({ setActivePopup }),
  );
  navigator.init(area);
  for (const id of ids) navigator.navigateTo({}, id);
  return { area, navigator, setActivePopup };
}

test('a view ends once, whoever asks for it', () => {
  const { area, setActivePopup } = openPath('Lane', 'Signal', 'Sampling');
  // Disposing Sampling makes it ask for its tab to be closed. That request must not take Signal,
  // which is to be shown.
  area.selectTab(1);
  expect([area.tabTitles, area.selectedTabTitle]).toEqual([['Lane', 'Signal'], 'Signal']);
  // The other direction: the model is disposed first and takes its tab along.
  area.tabs[1].model?.dispose?.();
  expect([area.tabTitles, area.selectedTabTitle]).toEqual([['Lane'], 'Lane']);
  area.dispose();
  // Lane is the only view left and asks with the flag set as it is disposed, yet the popup is not
  // touched.
  expect(setActivePopup).not.toHaveBeenCalled();
});

test('edits that are applied after their view has gone close no other', async () => {
  const { area, navigator, setActivePopup } = openPath('Lane', 'edits');
  const edits = area.selectedTabModel as Edits;
  const applied = edits.applyAsync();
  // Going back ends the edits while their apply still runs, and another view takes their place at
  // the end of the path.
  area.selectTab(0);
  navigator.navigateTo({}, 'Signal');
  edits.finish();
  await applied;
  // Signal is the active view when the apply finishes, and would be lost if closing went by
  // position alone.
  expect([area.tabTitles, setActivePopup.mock.calls]).toEqual([['Lane', 'Signal'], []]);
});
