/** The child windows that belong to a project: they close with it, and open again where they were. */
import { kOncePerGesture } from 'libs/components/double-clicks';
import { instances, register } from 'libs/factory';
import { handleErrorAsync } from 'libs/varn-errors/handle-error';
import { hoverHelp } from 'libs/varn-help';
import { supplyProjectParts } from 'libs/varn-project/project-parts';
import { action, observableRef } from 'mobx';
import type { ReactElement } from 'react';
import { getShell } from 'shell/page/current-shell';
import { kWindowRequests } from './window-requests';
import { type NativeWindowOptions, openWindow, type WindowState } from './window-state';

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
  async open(): Promise<void> {
    if (this.isOpen) getShell().messages.send(kWindowRequests.kFocusWindow, this.state?.winId);
    else await this.openOnce();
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

  private async openOnce(): Promise<void> {
    this.opening ??= this.openWindow();
    try {
      this.setState(await this.opening);
    } finally {
      this.opening = undefined;
    }
  }

  private openWindow(): Promise<WindowState> {
    const { componentPath, model, nativeWindowOptions } = this.definition.windowInfo;
    return openWindow(componentPath, model, { ...nativeWindowOptions, ...this.state?.bounds });
  }
}

export class ProjectWindows {
  readonly windows = instances(IProjectWindow).map(definition => new ProjectWindow(definition));

  get(id: string): ProjectWindow | undefined {
    return this.windows.find(window => window.id === id);
  }

  async dispose(): Promise<void> {
    for (const window of this.windows) await handleErrorAsync(() => window.close());
  }
}

supplyProjectParts({ makeWindows: () => new ProjectWindows() });
