import { log } from 'libs/varn-log/log';
import { untracked } from 'mobx';
import { getShell } from 'shell/page/current-shell';
import { ChannelListeners } from './channel-listeners';
import { FollowedValue } from './followed-value';
import { ObjectState } from './object-state';
import { ObservableState } from './observable-state';
import {
  kObservableChannelPrefix,
  kRequestChannelPrefix,
  type PropertyRequestInfo,
  type RequestResult,
  ValueType,
  WindowRequestInfoType,
  WindowRequestPayload,
} from './proxy-protocol';

interface Followed {
  value: FollowedValue;
  /** What the child knows. */
  lastResult: RequestResult;
}

/**
 * The calls that only ask something, by their names. Their results are followed, which means calling them again whenever
 * what they read changes; anything else may change the models and runs once for each request.
 */
const kQuestion =
  /^(at|calc|can|contains|count|entries|every|filter|find|format|get|has|includes|indexOf|is|keys|maybe|query|should|size|some|to|unwrap|values)(?![a-z])/;

/**
 * Answers a child window from the main window's models, and tells it of changes of the values that it has read. After
 * `dispose` the window's requests fail.
 */
export class ProxyState {
  private readonly objects: ObjectState;
  private readonly observables: ObservableState;
  private readonly followed = new Map<string, Followed>();
  private readonly listeners = new ChannelListeners();

  constructor(winId: string, rootModel: object) {
    this.objects = new ObjectState(winId, rootModel);
    this.observables = new ObservableState(winId);
    this.listeners.registerListener(`${kRequestChannelPrefix}${winId}`, payload => this.answer(payload));
  }

  dispose(): void {
    this.listeners.dispose();
    for (const { value } of this.followed.values()) value.dispose();
    this.followed.clear();
  }

  private answer(payload: unknown): RequestResult | string[] {
    const [, request] = WindowRequestPayload.parse(payload);
    const target = this.objects.getModel(request.objectId);
    return request.type === WindowRequestInfoType.Keys ? keysOf(target) : this.read(target, request);
  }

  private read(target: object, request: PropertyRequestInfo): RequestResult {
    const { property } = request;
    const model = target as Record<string, unknown>;
    if (request.type === WindowRequestInfoType.Fetch) return this.follow(target, property, () => model[property]);
    const args = request.args.map(argument => this.toObjects(argument));
    const call = () => {
      const method = model[property];
      if (typeof method !== 'function') throw new Error(`${target.constructor?.name} has no method "${property}"`);
      return method.apply(target, args);
    };
    return kQuestion.test(property) ? this.follow(target, property, call, args) : this.toResult(untracked(call));
  }

  /** The result carries an observable id when the value comes from observable state. */
  private follow(target: object, property: string, readValue: () => unknown, args?: unknown[]): RequestResult {
    const observableId = this.observables.getExistingObservableId(target, property, args);
    const existing = observableId === undefined ? undefined : this.followed.get(observableId);
    const value = existing?.value ?? new FollowedValue(readValue, () => this.push(id));
    let id = observableId ?? '';
    let current: unknown;
    try {
      current = value.read();
    } catch (error) {
      if (!existing) value.dispose();
      throw error;
    }
    const result = this.toResult(current);
    // A promise says nothing by itself, and asking again would begin the work again.
    if (!value.isObservable || current instanceof Promise) {
      value.dispose();
      this.followed.delete(id);
      return result;
    }
    id ||= this.observables.generateObservableId(target, property, args);
    const observed = { ...result, observableId: id };
    this.followed.set(id, { value, lastResult: observed });
    return observed;
  }

  private push(id: string): void {
    const followed = this.followed.get(id);
    if (!followed) return;
    let result: RequestResult;
    try {
      result = { ...this.toResult(followed.value.read()), observableId: id };
    } catch (error) {
      // The child keeps what it knows, and meets the failure when it asks again.
      log(`A value shown in a child window could not be read again: ${error}`);
      return;
    }
    if (areSameResults(result, followed.lastResult)) return;
    followed.lastResult = result;
    getShell().messages.send(`${kObservableChannelPrefix}${id}`, result);
  }

  private toResult(value: unknown): RequestResult {
    if (typeof value === 'function') return { type: ValueType.Function };
    if (typeof value !== 'object' || value === null) return { type: ValueType.Primitive, value };
    return untracked(() => {
      const objectId = this.objects.generateObjectId(value);
      return Array.isArray(value)
        ? { type: ValueType.Array, objectId, arrayLength: value.length }
        : { type: ValueType.Object, objectId };
    });
  }

  /** The child sends the ids of objects in their place, also in lists. */
  private toObjects(argument: unknown): unknown {
    if (Array.isArray(argument)) return argument.map(item => this.toObjects(item));
    return typeof argument === 'string' ? (this.objects.findById(argument) ?? argument) : argument;
  }
}

const areSameResults = (a: RequestResult, b: RequestResult): boolean => {
  const [first, second] = [a, b] as Record<string, unknown>[];
  return ['type', 'value', 'objectId', 'arrayLength'].every(name => Object.is(first[name], second[name]));
};

/** Enumerable properties, and what the classes of a model compute or keep under a name. */
function keysOf(target: object): string[] {
  const names = new Set(Object.keys(target));
  for (
    let type = Object.getPrototypeOf(target);
    type && type !== Object.prototype;
    type = Object.getPrototypeOf(type)
  ) {
    if (Array.isArray(target)) break;
    for (const [name, { get }] of Object.entries(Object.getOwnPropertyDescriptors(type))) if (get) names.add(name);
  }
  return [...names];
}
