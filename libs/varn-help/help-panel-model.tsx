/** What the help panel shows: the help for the control under the pointer, or a hint while there is none. */
import { action, observableRef } from 'mobx';
import type { ReactElement } from 'react';
import { DefaultContent } from './help-components';

const kTemporaryHelpContentTimeoutMs = 3000;

export class HelpPanelModel {
  @observableRef accessor content: ReactElement = <DefaultContent />;
  private timer: ReturnType<typeof setTimeout> | undefined;

  @action setContent(content: ReactElement): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    this.content = content;
  }

  /** Then shows what it showed before, unless something else was set meanwhile. */
  @action setTemporaryContent(content: ReactElement): void {
    const previous = this.timer === undefined ? this.content : <DefaultContent />;
    this.setContent(content);
    this.timer = setTimeout(() => this.setContent(previous), kTemporaryHelpContentTimeoutMs);
  }
}

/** One for each window. */
const helpPanelModel = new HelpPanelModel();

export const getHelpPanelModel = (): HelpPanelModel => helpPanelModel;
export const setHelpContent = (content: ReactElement): void => helpPanelModel.setContent(content);
export const setTemporaryHelpContent = (content: ReactElement): void => helpPanelModel.setTemporaryContent(content);
export const clearHelpContent = (): void => helpPanelModel.setContent(<DefaultContent />);
