/** The registry of the services of this window: one object, whichever copy of this module makes it. */
import { type IObservableArray, observable } from 'mobx';
import type { Service } from './service-api-interfaces';

export type ServiceListener = (name: string) => void;

export interface ServiceGlobal {
  /** In the order in which they were defined. Services are only ever added. */
  readonly services: IObservableArray<Service>;
  /** Told the name of every new service. Replaced whole, so that an announcement under way keeps its listeners. */
  subs: readonly ServiceListener[];
}

export function getServicesAccess(): ServiceGlobal {
  const global = globalThis as { __varnServiceGlobal?: ServiceGlobal };
  global.__varnServiceGlobal ??= { services: observable.array<Service>([], { deep: false }), subs: [] };
  return global.__varnServiceGlobal;
}

/** The live list. */
export const getServices = (): readonly Service[] => getServicesAccess().services;
