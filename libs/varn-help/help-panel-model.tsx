/** What the help panel shows: the help for the control under the pointer, or a hint while there is none. */
import { action, observableRef } from 'mobx';
import type { ReactElement } from 'react';
import { DefaultContent, HelpContent } from './help-components';

const kTemporaryHelpContentTimeoutMs = 3000;

export class HelpPanelModel {
  @observableRef accessor content: ReactElement = <DefaultContent />;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private stopWatching = () => {};

  /** Of the control under the pointer, if it belongs to one. */
  @action setContent(content: ReactElement, control?: Element): void {
    this.stopWatching();
    this.stopWatching = control ? onceElsewhere(control, clearHelpContent) : () => {};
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
export const setHelpContent = (content: ReactElement, control?: Element): void =>
  helpPanelModel.setContent(content, control);
export const setTemporaryHelpContent = (content: ReactElement): void => helpPanelModel.setTemporaryContent(content);
/** What has become of a command, for as long as it takes to read. */
export const tellInHelpPanel = (title: string, text: string): void =>
  setTemporaryHelpContent(<HelpContent title={title} content={[{ content: text }]} />);
export const clearHelpContent = (): void => helpPanelModel.setContent(<DefaultContent />);

/** Also over a popup that the control has opened, which for React lies inside the control. */
function onceElsewhere(control: Element, work: () => void): () => void {
  const page = control.ownerDocument;
  const look = ({ target }: Event) => {
    if (!control.contains(target as Node)) work();
  };
  page.addEventListener('pointerover', look, true);
  return () => page.removeEventListener('pointerover', look, true);
}
