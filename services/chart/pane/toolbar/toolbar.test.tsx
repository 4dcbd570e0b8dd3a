// @vitest-environment jsdom
import { cleanup, fireEvent, screen } from '@testing-library/react';
import { DriveType } from 'engine/protocol/enums';
import { IChartViewToolbarComponent } from 'libs/chart-pane/chart-view-toolbar-component';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import { is } from 'libs/factory/index';
import { setGlobalProjectInstance } from 'libs/varn-project/project-access';
import { observable } from 'mobx';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { getComponentsForLocation } from './components-for-location';
import { ControlRowCollapsibleContent } from './control-row-collapsible-content';
import { generateWarningMessages, ProjectStorageWarningButton } from './project-storage-warning-button';

/**
 * Stands in for an observer that jsdom lacks. It reports nothing, so the width that a component
 * sees has to come from getBoundingClientRect.
 */
class SilentObserver {
  observe(): void {}
  disconnect(): void {}
}
// The tests of a file share one document, so the body is set afresh before each.
beforeEach(() => {
  document.body.innerHTML = '<div id="portal"></div>';
  vi.stubGlobal('ResizeObserver', SilentObserver);
});
// Components are unmounted first, so none is still mounted when the global project is taken away.
afterEach(() => {
  cleanup();
  setGlobalProjectInstance();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

/**
 * Registered when the class is defined, and so present for each test of this file. Its priority
 * equals that of the second plug-in, to try a tie.
 */
@is(IChartViewToolbarComponent)
class Between {
  static readonly Component = () => <i>between</i>;
  static readonly location = 'toolbar-right';
  static readonly priority = 10;
}

/**
 * The space after the name keeps neighbours apart in the text that is compared.
 */
const Tool = ({ vm }: { vm: string }) => <b>{vm} </b>;

// The plug-in from elsewhere is dropped before counting, so the others get 0, 10 and 20. The
// registered component has 10 as well and follows the second, since plug-ins are listed first.
it('tools stand by their priority, in which plug-ins are ten apart', () => {
  const plugin = (vm: string, location = 'toolbar-right') => ({ vm, Component: Tool, location });
  const pluginViews = [plugin('first'), plugin('elsewhere', 'toolbar-left'), plugin('second'), plugin('third')];
  const { container } = renderInTheme(<p>{getComponentsForLocation({ pluginViews }, Between.location)}</p>);
  expect(container.textContent).toBe('first second betweenthird ');
});

it('warns of a project on another drive until the warning was read', () => {
  const project = observable({ driveType: DriveType.kNetworkDrive, storageWarningAcknowledged: false });
  setGlobalProjectInstance(project);
  renderInTheme(<ProjectStorageWarningButton />);
  const button = screen.getByTitle('External storage detected');
  fireEvent.click(button);
  expect(document.body.textContent).toContain(generateWarningMessages(DriveType.kNetworkDrive)[0]);
  // The second click closes the popover, and it is the closing that acknowledges.
  fireEvent.click(button);
  expect(project.storageWarningAcknowledged).toBe(true);
  project.driveType = DriveType.kInternalDrive;
  // Unmounting first makes the last check one of a fresh render on an internal drive.
  cleanup();
  expect(renderInTheme(<ProjectStorageWarningButton />).container.textContent).toBe('');
});

// The two sides of the limit: a width equal to the minimum still fits.
it.each([
  [159, false],
  [160, true],
])('in a width of %d the controls are shown: %s', (width, isShown) => {
  // Each element reports this width, the container of the controls included.
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockReturnValue(new DOMRect(0, 0, width, 20));
  renderInTheme(
    <ControlRowCollapsibleContent identifier="tools" minimumWidth={160} collapsedButtonHoverText="More tools">
      <b>tool</b>
    </ControlRowCollapsibleContent>,
  );
  expect(screen.queryByText('tool') !== null).toBe(isShown);
  // With enough room there is no button to click, so the wide case ends here.
  if (isShown) return;
  fireEvent.click(screen.getByTitle('More tools'));
  expect(screen.getByText('tool')).toBeTruthy();
});
