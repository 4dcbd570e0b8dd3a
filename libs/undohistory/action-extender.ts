/**
 * Lets a module follow an action of another one that it does not know. Before the action is done the module hands over
 * state of its own, which is stored with the action; it gets this state back after the action was done, undone or redone.
 * They meet through the object that the action changes and the action's type id. Only asynchronous actions take part.
 */
import { log } from 'libs/varn-log/log';
import type { z } from 'zod';

export interface ActionSubscriber<State = unknown> {
  /** The type id of the action to follow. */
  actionUuid: string;
  /** Names the state in the stored action: never change it. */
  persistenceKey: string;
  schema: z.ZodType<State>;
  /** Plain data; nothing when there is nothing to store. */
  provideStateBeforeDo(): unknown;
  postDo?(state: State): unknown;
  postUndo?(state: State): unknown;
}

/** The state of each subscriber, under its persistence key. */
export type ExtensionData = Record<string, unknown>;

export class ActionExtender {
  private readonly targets = new WeakMap<object, ActionSubscriber[]>();

  /** Returns what ends the subscription. */
  registerSubscriber<State>(target: object, subscriber: ActionSubscriber<State>): () => void {
    const subscription = { ...subscriber } as ActionSubscriber;
    this.targets.set(target, [...(this.targets.get(target) ?? []), subscription]);
    return () => {
      const others = this.targets.get(target)?.filter(other => other !== subscription) ?? [];
      this.targets.set(target, others);
    };
  }

  /** Nothing when nobody follows the action. */
  async obtainStateToPersistBeforeDo(target: object, actionUuid: string): Promise<ExtensionData | undefined> {
    const subscribers = this.subscribersOf(target, actionUuid);
    if (subscribers.length === 0) return undefined;
    const data: ExtensionData = {};
    for (const { persistenceKey, provideStateBeforeDo } of subscribers) {
      const state = await provideStateBeforeDo();
      if (state !== undefined && state !== null) data[persistenceKey] = state;
    }
    return data;
  }

  postDo(target: object, actionUuid: string, data: ExtensionData): Promise<void> {
    return this.handBack('postDo', target, actionUuid, data);
  }

  postUndo(target: object, actionUuid: string, data: ExtensionData): Promise<void> {
    return this.handBack('postUndo', target, actionUuid, data);
  }

  private async handBack(hook: 'postDo' | 'postUndo', target: object, actionUuid: string, data: ExtensionData) {
    for (const subscriber of this.subscribersOf(target, actionUuid)) {
      if (!subscriber[hook]) continue;
      const { persistenceKey, schema } = subscriber;
      const state = schema.safeParse(data[persistenceKey]);
      if (state.success) {
        await subscriber[hook](state.data);
      } else if (persistenceKey in data) {
        const message = `The state that "${persistenceKey}" stored with an action cannot be read: ${state.error.message}`;
        log(message);
        console.warn(message);
      }
    }
  }

  private subscribersOf(target: object, actionUuid: string): ActionSubscriber[] {
    return this.targets.get(target)?.filter(subscriber => subscriber.actionUuid === actionUuid) ?? [];
  }
}

export const actionExtender = new ActionExtender();
