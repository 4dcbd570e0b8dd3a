/**
 * The child windows that belong to a project: they close with it, and open again where they were. Those that were open when the main
 * window crashed come back with it: somebody may be stimulated from one.
 */
import { kOncePerGesture } from 'libs/components/presses';
import { instances, register } from 'libs/factory';
import { leaveNote, takeNote } from 'libs/utility/notes-of-window';
import { handleErrorAsync } from 'libs/varn-errors/handle-error';
import { hoverHelp } from 'libs/varn-help';
import { supplyProjectParts } from 'libs/varn-project/project-parts';
import { action, autorun, observableRef } from 'mobx';
import type { ReactElement } from 'react';
import { getHost } from 'shell/host/current-host';
import { getShell } from 'shell/page/current-shell';
import { kWindowRequests } from './window-requests';
import { type NativeWindowOptions, openWindow, type WindowBounds, type WindowState } from './window-state';

/** Declared by classes that define a window; every project has a window for each. */
export interface ProjectWindowDefinition {
  readonly id: string;
  /** For buttons that open and close the window. */
  readonly help?: ReactElement;
  /** Asked for at every opening. */
  readonly windowInfo: {
    /** Of the component that the child window renders. */
    componentPath: string;
    /** What the component gets, through proxies. */
    model: object;
    nativeWindowOptions: NativeWindowOptions;
  };
}

export const IProjectWindow = register<ProjectWindowDefinition>('IProjectWindow');

export class ProjectWindow {
  /** Of the latest opening. */
  @observableRef accessor state: WindowState | undefined;
  /** While the window has no id yet. */
  private opening: Promise<WindowState> | undefined;

  constructor(readonly definition: ProjectWindowDefinition) {}

  get id(): string {
    return this.definition.id;
  }
  get isOpen(): boolean {
    return this.state !== undefined && !this.state.closed;
  }

  /** Resolves when the window has loaded. One that is open comes to the front. */
  async open(bounds = this.state?.bounds): Promise<void> {
    if (this.isOpen) getShell().messages.send(kWindowRequests.kFocusWindow, this.state?.winId);
    else await this.openOnce(bounds);
    await this.state?.waitForWindowToLoad();
  }

  async close(): Promise<void> {
    await this.opening?.catch(() => undefined); // whoever opens it is told of the failure
    await this.state?.closeWindow();
  }

  toggle(): Promise<void> {
    return this.isOpen ? this.close() : this.open();
  }

  @action setState(state: WindowState): void {
    this.state = state;
  }

  get buttonProps() {
    const { help } = this.definition;
    const onClick = () => void handleErrorAsync(() => this.toggle());
    return { ...kOncePerGesture, ...(help && hoverHelp(help)), onClick };
  }

  private async openOnce(bounds?: WindowBounds): Promise<void> {
    this.opening ??= this.openWindow(bounds);
    try {
      this.setState(await this.opening);
    } finally {
      this.opening = undefined;
    }
  }

  private openWindow(bounds?: WindowBounds): Promise<WindowState> {
    const { componentPath, model, nativeWindowOptions } = this.definition.windowInfo;
    return openWindow(componentPath, model, { ...nativeWindowOptions, ...bounds });
  }
}

const kOpenWindows = 'open windows of the project';

export class ProjectWindows {
  readonly windows = instances(IProjectWindow).map(definition => new ProjectWindow(definition));
  private stopNoting: (() => void) | undefined;

  get(id: string): ProjectWindow | undefined {
    return this.windows.find(window => window.id === id);
  }

  /** When the project has opened: what the windows show is there. */
  async openAgain(): Promise<void> {
    const note = takeNote(kOpenWindows);
    this.stopNoting = autorun(() => {
      const open = this.windows.flatMap(({ id, isOpen, state }) => (isOpen ? [[id, state?.bounds]] : []));
      leaveNote(kOpenWindows, open.length > 0 ? JSON.stringify(Object.fromEntries(open)) : undefined);
    });
    // After crashes in a row they may be the reason.
    if (note === undefined || getHost().facts.openNothing) return;
    for (const [id, bounds] of Object.entries<WindowBounds>(JSON.parse(note))) await this.get(id)?.open(bounds);
  }

  async dispose(): Promise<void> {
    for (const window of this.windows) await handleErrorAsync(() => window.close());
    this.stopNoting?.();
  }
}

supplyProjectParts({ makeWindows: () => new ProjectWindows() });
