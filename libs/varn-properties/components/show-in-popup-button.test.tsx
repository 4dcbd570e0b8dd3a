// @vitest-environment jsdom
import { fireEvent, screen } from '@testing-library/react';
import { preparePageForPopups } from 'libs/components/testing/prepare-page-for-popups';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import { UIStore } from 'libs/varn-state/ui-store';
import { setUIStore } from 'libs/varn-state/ui-store-access';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PropertiesPanelsContainer } from '../models/panels-container';
import { ShowInPopupButton, type ShowInPopupButtonProps } from './show-in-popup-button';
import { TabbedPanel } from './tabbed-panel';
import { Tabs } from './tabs';

preparePageForPopups();

let store: UIStore;
let restore: () => void;
beforeEach(() => {
  store = new UIStore({ getProjectManager: () => undefined, getWindowManager: () => ({}) });
  restore = setUIStore(store);
});
afterEach(() => restore());

const disposed: string[] = [];

class Model {
  container?: PropertiesPanelsContainer;
  constructor(readonly name: string) {}
  onDidFirstShow(container: PropertiesPanelsContainer): void {
    this.container = container;
  }
  dispose(): void {
    disposed.push(this.name);
  }
}

/** Its view holds a button for the popup one deeper. */
const View = ({ model }: { model: Model }) => (
  <>
    <p>{`View of ${model.name}`}</p>
    <button type="button" onClick={() => model.container?.closeActiveTab(true)}>{`Done with ${model.name}`}</button>
    <Opener propertiesViewModelId={`${model.name}+`} />
  </>
);

const Opener = (props: Partial<ShowInPopupButtonProps> & { propertiesViewModelId: string }) => (
  <ShowInPopupButton
    model={{}}
    hoverText={`Open ${props.propertiesViewModelId}`}
    makePropertiesViewDescriptor={(model, id = '') => ({
      viewModel: new Model(id),
      title: id,
      model,
      viewModelId: id,
      component: View,
    })}
    {...props}
  />
);

const click = (element: Element) => {
  fireEvent.mouseDown(element);
  fireEvent.click(element);
};
const open = (name: string) => click(screen.getByTitle(`Open ${name}`));
const shown = () => screen.queryAllByText(/^View of/).map(({ textContent }) => textContent);

test('popups close from the inside out, each with what was made for it', () => {
  disposed.length = 0;
  const onClose = vi.fn();
  renderInTheme(<Opener propertiesViewModelId="A" onClose={onClose} />);
  open('A');
  open('A+');
  expect(shown()).toEqual(['View of A', 'View of A+']);
  click(screen.getByText('Done with A+'));
  expect([shown(), disposed, onClose.mock.calls.length]).toEqual([['View of A'], ['A+'], 0]);
  click(screen.getByText('Done with A'));
  expect([shown(), disposed, onClose.mock.calls.length]).toEqual([[], ['A+', 'A'], 1]);
  expect(store.activePopupCloser).toBeUndefined();
});

test('the keyboard goes on in the view that takes the place of another', () => {
  const draw = (name: string) => (
    <TabbedPanel selectedTabIndex={0} tabs={[name]} selectedId={name} component={View} model={new Model(name)} />
  );
  const { rerender } = renderInTheme(draw('A'));
  rerender(draw('B'));
  expect(document.activeElement).toBe(document.body);
  screen.getByText('Done with B').focus();
  rerender(draw('C'));
  expect(document.activeElement).toBe(screen.getByRole('tabpanel'));
  screen.getByText('Done with C').focus();
  expect(screen.getByRole('tabpanel').hasAttribute('tabindex')).toBe(false);
});

test('a button that goes away disposes what its popup showed', () => {
  disposed.length = 0;
  const { unmount } = renderInTheme(<Opener propertiesViewModelId="A" />);
  open('A');
  unmount();
  expect([disposed, store.activePopupCloser]).toEqual([['A'], undefined]);
});

test('a popup that its owner opens', () => {
  const onOpen = vi.fn();
  const onDidOpen = vi.fn();
  const draw = (show: boolean) => (
    <Opener
      propertiesViewModelId="A"
      show={show}
      onOpen={onOpen}
      onDidOpen={(_model, { activeTab }) => onDidOpen(activeTab?.tabId)}
    />
  );
  const { rerender } = renderInTheme(draw(false));
  open('A');
  expect([shown(), onOpen.mock.calls.length > 0, onDidOpen.mock.calls]).toEqual([[], true, [['A']]]);
  rerender(draw(true));
  expect(shown()).toEqual(['View of A']);
  rerender(draw(false));
  expect(shown()).toEqual([]);
});

test('who selects a tab by key keeps the keyboard there', () => {
  const draw = (selected: number) => (
    <Tabs tabs={['Groups', 'History']} selectedIndex={selected} selectTab={() => {}} />
  );
  const { rerender } = renderInTheme(draw(0));
  const tab = screen.getByRole('tab', { name: 'History tab' });
  tab.focus();
  rerender(draw(1));
  expect(document.activeElement).toBe(tab);
});
