/** Extensions: what services attach to models that know nothing of them. */
import type { IdOf } from 'libs/utility/id-of';
import type { Cloneable } from 'libs/varn-interfaces/cloneable';
import type { PropertiesPanelsContainer } from 'libs/varn-properties/models/panels-container';

export { isCloneable } from 'libs/varn-interfaces/cloneable';

/** What a host does with its extensions, each as far as it has the member. */
export interface Extension extends Partial<Cloneable> {
  readonly _typeId_?: string;
  readonly version?: number;
  /** Records of what changes in it without actions. A recording that carries it is saved a moment after such a change. */
  readonly changesWithoutActions?: readonly object[];
  dispose?(): void;
  onDidFirstShow?(container?: PropertiesPanelsContainer): void;
}

/** A model that carries extensions, each under an id of its own. */
export interface Extensible {
  /** Those that are stored with the model before the others, each in the order in which they were added. */
  readonly extensions: readonly Extension[];
  /** Fails when the id is taken: two services must not replace each other's. */
  addExtension(id: string, extension: object): void;
  /** It is not disposed. */
  removeExtension(id: string): void;
  hasExtension(id: string): boolean;
  /** Fails when there is none. */
  accessExtension<T = unknown>(id: IdOf<T>): T;
}

/**
 * - "model instantiated": any new object, also one that is about to be read
 * - "model loaded": it was read, its stored extensions included
 * - "model first created": it is new; extensions that a new model starts with are added now
 * - "model upgraded": it was read and is ready; extensions that older files lack are added now
 */
export type ExtensionEvent = 'model instantiated' | 'model loaded' | 'model first created' | 'model upgraded';

/** Adds or updates the extensions of a service at moments of a host's life. */
// biome-ignore lint/suspicious/noExplicitAny: each kind of host has extenders of its own
export type Extender = (event: ExtensionEvent, model: any) => void;

export interface UsesExtensions {
  updateExtensions(event: ExtensionEvent, model: object): void;
}

const has = (object: unknown, member: string): boolean =>
  typeof (object as Record<string, unknown> | null | undefined)?.[member] === 'function';

export const isExtensible = (object: unknown): object is Extensible => has(object, 'accessExtension');

export const usesExtensions = (object: unknown): object is UsesExtensions => has(object, 'updateExtensions');

export const extensionNeedsRecording = (extension: unknown): extension is { setRecording(recording: object): void } =>
  has(extension, 'setRecording');

/** Every object is one: all members of a view model are optional. */
export const isVarnViewModel = (_object: unknown): _object is object => true;

export function callOnExtensions<Host>(host: Host, call: (extension: Extension, host: Host) => void): void {
  if (isExtensible(host)) for (const extension of host.extensions) call(extension, host);
}
