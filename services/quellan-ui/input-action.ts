/** Zeroing and shifting an input, as a step that can be taken back in the panel where it was done. */
import { ActionType, runUserAction, UserAction } from 'libs/undohistory/index';
import { isSameAction } from 'libs/undohistory/owned-actions';
import { performDeviceAction } from 'libs/zorbel/device-actions';
import type { PerformAction, StreamDescription } from './stream-description';

/**
 * Something was done to an input, in a panel that works on a copy of the devices. What it changed among the settings is undone
 * and done again with them, and comes to the recording with them.
 */
export class InputAction extends UserAction {
  constructor(
    readonly streamDesc: StreamDescription,
    /** Of the whole device, as JSON. */
    private readonly before: string,
    private readonly after: string,
  ) {
    super();
    this.actionType = this.getActionType();
    this.updateDescriptions();
  }

  get isAmongSettings(): boolean {
    return this.before !== this.after;
  }

  getActionType(): ActionType {
    return ActionType.Setting;
  }
  getDescriptions() {
    return { short: '', long: '' };
  }
  isAMatch(other: unknown): boolean {
    return isSameAction(this, other);
  }
  do(): void {
    this.apply(this.after);
  }
  undo(): void {
    this.apply(this.before);
  }

  private apply(settings: string): void {
    const { deviceManager, deviceId } = this.streamDesc;
    if (this.isAmongSettings) deviceManager.setProxySettings(deviceId, settings);
  }
}

/** Does the work. The action that notes what it did goes to the history of the panel. */
export async function noteInputAction<Answer>(
  input: StreamDescription,
  work: () => Promise<Answer>,
  makeAction = (before: string, after: string) => new InputAction(input, before, after),
): Promise<Answer> {
  const before = settingsOf(input);
  const answer = await work();
  await runUserAction(() => makeAction(before, settingsOf(input)));
  return answer;
}

/** `performDeviceAction` for panels. */
export const performInputAction: PerformAction = (input, ...action) =>
  noteInputAction(input, () => performDeviceAction(input, ...action));

const settingsOf = ({ deviceManager, deviceId }: StreamDescription): string =>
  JSON.stringify(deviceManager.proxySettings(deviceId, { path: '' }) ?? {});
