/**
 * Stand-ins for the main window's models, on which the code of a child window works as if they were the models. Nothing can
 * be assigned to them: state changes by calling methods, which run in the main window.
 */
import { WindowRequestInfoType } from '../proxy-protocol';
import { Property } from './property';
import { rememberProxy } from './proxy-ids';
import { requestFromMainWindow } from './request-from-main-window';

/** What one proxy has read. */
export class ProxyState {
  private readonly properties = new Map<string, Property>();

  constructor(readonly objectId: string | undefined) {}

  createOrGetProperty(name: string): Property {
    let property = this.properties.get(name);
    if (!property) {
      property = new Property({ type: WindowRequestInfoType.Fetch, property: name, objectId: this.objectId }, kProxies);
      this.properties.set(name, property);
    }
    return property;
  }
}

/** Without an id, of the model that the window was opened with. */
export function makeProxyModel<Model extends object = object>(objectId?: string): Model {
  const state = new ProxyState(objectId);
  const proxy = new Proxy({} as Model, {
    get: (_target, key) => state.createOrGetProperty(String(key)).value,
    set: () => false,
    ownKeys: () => requestFromMainWindow({ type: WindowRequestInfoType.Keys, objectId }) as string[],
    getOwnPropertyDescriptor: () => ({ enumerable: true, configurable: true }),
  });
  return rememberProxy(proxy, objectId);
}

/** A list whose own methods read its elements one by one. */
export function makeProxyArray<Item = unknown>(size: number, objectId: string): readonly Item[] {
  const state = new ProxyState(objectId);
  // Filled, since the methods of lists pass over places that hold nothing.
  const proxy = new Proxy(new Array<Item>(size).fill(undefined as Item), {
    get: (list, key) =>
      typeof key === 'string' && /^\d+$/.test(key) ? state.createOrGetProperty(key).value : Reflect.get(list, key),
    set: () => false,
  });
  return rememberProxy(proxy, objectId);
}

const kProxies = { makeProxyModel, makeProxyArray };
