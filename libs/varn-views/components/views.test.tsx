// @vitest-environment jsdom
import { cleanup, fireEvent, screen } from '@testing-library/react';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import type { AnyUIStore } from 'libs/varn-state/ui-store-access';
import { setUIStore } from 'libs/varn-state/ui-store-access';
import { observable } from 'mobx';
import { afterEach, expect, it, vi } from 'vitest';
import { ToggleViewToolbarButton } from './toggle-view-toolbar-button';
import { ViewHeader } from './view-header';

afterEach(cleanup);

it('names the view, its recording and what closes it', () => {
  setUIStore(observable({ idOfActiveProperties: 'Table' }) as AnyUIStore as never);
  const onCloseClick = vi.fn();
  const { rerender } = renderInTheme(<ViewHeader viewTitle="Table" onCloseClick={onCloseClick} />);
  expect(screen.getByText('Table').id).toBe('Table');
  expect(screen.queryByTitle('Showing properties')).toBeNull();
  fireEvent.click(screen.getByLabelText('close Table'));
  expect(onCloseClick).toHaveBeenCalledOnce();
  rerender(<ViewHeader viewTitle="Table" viewSubtitle="Recording 1" propertiesViewKey="Table" />);
  expect(screen.getByText('Table:')).toBeTruthy();
  expect(screen.getByTitle('Recording shown in this view: Recording 1')).toBeTruthy();
  expect(screen.getByTitle('Showing properties')).toBeTruthy();
});

it('shows and hides a view where the project has it', () => {
  const view = observable({
    viewVisible: false,
    canToggleViewVisible: true,
    uaSetViewVisible(visible: boolean) {
      view.viewVisible = visible;
    },
  });
  const button = (model?: typeof view) => (
    <ToggleViewToolbarButton getProjectModel={() => model} viewName="table view" iconClass="vki-tableview" />
  );
  const { rerender, container } = renderInTheme(button());
  expect(container.textContent).toBe('');
  expect(screen.queryByRole('button')).toBeNull();
  rerender(button(view));
  fireEvent.click(screen.getByTitle('Show table view'));
  expect(screen.getByTitle('Hide table view').getAttribute('aria-pressed')).toBe('true');
  fireEvent.click(screen.getByRole('button'));
  expect(view.viewVisible).toBe(false);
});
