import { createAtom, type IAtom } from 'mobx';
import { getShell } from 'shell/page/current-shell';
import { haveSameElements } from '../observable-state';
import {
  kObservableChannelPrefix,
  type PropertyRequestInfo,
  type RequestResult,
  ValueType,
  WindowRequestInfoType,
} from '../proxy-protocol';
import { processArgs } from './proxy-ids';
import { requestFromMainWindow } from './request-from-main-window';

/** Given, since the proxies are made of properties. */
export interface MakesProxies {
  makeProxyModel(objectId: string): object;
  makeProxyArray(size: number, objectId: string): readonly unknown[];
}

/**
 * One property of a main-window model, or one call of a method. While something observes it and the main window tells of its
 * changes, it is read without a request; otherwise every read asks, and a call runs again.
 */
export class Property {
  private result: RequestResult;
  private state: PropertyState;
  private readonly atom: IAtom;
  private isAtomActive = false;
  private initialValueRetrieved = false;
  private stopListening: (() => void) | undefined;

  constructor(
    private readonly info: PropertyRequestInfo,
    private readonly proxies: MakesProxies,
  ) {
    this.atom = createAtom(
      info.property,
      () => this.startObserving(),
      () => this.endObserving(),
    );
    this.result = this.request();
    this.state = makeState(info, this.result, proxies);
  }

  get value(): unknown {
    if (this.result.observableId !== undefined && this.atom.reportObserved()) return this.state.cachedValue;
    this.updateFromMainWindow();
    return this.state.cachedValue;
  }

  get isObserved(): boolean {
    return this.isAtomActive;
  }

  private startObserving(): void {
    this.updateFromMainWindow();
    this.isAtomActive = true;
    this.listen();
  }

  private endObserving(): void {
    this.isAtomActive = false;
    this.stopListening?.();
    this.stopListening = undefined;
  }

  private listen(): void {
    const { observableId } = this.result;
    this.stopListening?.();
    this.stopListening =
      observableId === undefined
        ? undefined
        : getShell().messages.on(`${kObservableChannelPrefix}${observableId}`, result =>
            this.take(result as RequestResult),
          );
  }

  /** The first read follows the request with which the property was made: a second one would run a call twice. */
  private updateFromMainWindow(): void {
    if (this.initialValueRetrieved) this.take(this.request());
    this.initialValueRetrieved = true;
  }

  private request(): RequestResult {
    return requestFromMainWindow(this.info) as RequestResult;
  }

  private take(result: RequestResult): void {
    const { type, observableId } = this.result;
    const before = this.state.cachedValue;
    this.result = result;
    if (result.type === type) this.state.setMainWindowResult(result);
    else this.state = makeState(this.info, result, this.proxies);
    if (this.isAtomActive && observableId !== result.observableId) this.listen();
    if (result.type !== type || !Object.is(this.state.cachedValue, before)) this.atom.reportChanged();
  }
}

/** What an answer of one kind is in this window. */
interface PropertyState {
  readonly cachedValue: unknown;
  setMainWindowResult(result: RequestResult): void;
}

function makeState(info: PropertyRequestInfo, result: RequestResult, proxies: MakesProxies): PropertyState {
  const state =
    result.type === ValueType.Object
      ? new ObjectPropertyState(proxies)
      : result.type === ValueType.Array
        ? new ArrayPropertyState(proxies)
        : result.type === ValueType.Function
          ? new FunctionPropertyState(info, proxies)
          : new PrimitivePropertyState();
  state.setMainWindowResult(result);
  return state;
}

class PrimitivePropertyState implements PropertyState {
  cachedValue: unknown;

  setMainWindowResult(result: RequestResult): void {
    this.cachedValue = result.type === ValueType.Primitive ? result.value : undefined;
  }
}

/** The same proxy as long as it stands for the same object. */
class ObjectPropertyState implements PropertyState {
  cachedValue: object | undefined;
  private objectId: string | undefined;

  constructor(private readonly proxies: MakesProxies) {}

  setMainWindowResult(result: RequestResult): void {
    const objectId = result.type === ValueType.Object ? result.objectId : undefined;
    if (objectId !== this.objectId) {
      this.cachedValue = objectId === undefined ? undefined : this.proxies.makeProxyModel(objectId);
    }
    this.objectId = objectId;
  }
}

class ArrayPropertyState implements PropertyState {
  cachedValue: readonly unknown[] | undefined;
  private objectId: string | undefined;

  constructor(private readonly proxies: MakesProxies) {}

  setMainWindowResult(result: RequestResult): void {
    if (result.type !== ValueType.Array) return;
    const { objectId, arrayLength } = result;
    if (objectId === this.objectId && arrayLength === this.cachedValue?.length) return;
    this.cachedValue = this.proxies.makeProxyArray(arrayLength, objectId);
    this.objectId = objectId;
  }
}

/** Of calls that nobody observes: a slider makes a new one at every step. */
const kKeptCalls = 100;

class FunctionPropertyState implements PropertyState {
  private calls: { args: readonly unknown[]; property: Property }[] = [];

  constructor(
    private readonly info: PropertyRequestInfo,
    private readonly proxies: MakesProxies,
  ) {}

  readonly cachedValue = (...args: unknown[]): unknown => {
    const known = this.calls.find(call => haveSameElements(call.args, args));
    if (known) return known.property.value;
    const { property: name, objectId } = this.info;
    const request = {
      type: WindowRequestInfoType.Function,
      property: name,
      objectId,
      args: processArgs(args),
    } as const;
    const property = new Property(request, this.proxies);
    if (this.calls.length >= kKeptCalls) this.calls = this.calls.filter(call => call.property.isObserved);
    this.calls.push({ args, property });
    return property.value;
  };

  setMainWindowResult(): void {}
}
