/** Mixins that give a model its extensions, and let services add them at moments of its life. */
import { isPersistable } from 'libs/persistence/persistable';
import {
  getPluginReadWrite,
  getProjectPluginReadWrite,
  getRecordingPluginReadWrite,
} from 'libs/persistence/read-write';
import { encodePropNameLookupAsKey } from 'libs/serialiser/member-keys';
import { createModelSchema } from 'libs/serialiser/model-schema';
import type { IdOf } from 'libs/utility/id-of';
import { handleError, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { queryInterface, requireInterface } from 'libs/varn-interfaces/query-interface';
import type { Constructor } from 'libs/varn-mixins/constructor';
import { observable } from 'mobx';
import {
  type Extender,
  type Extensible,
  type Extension,
  type ExtensionEvent,
  isCloneable,
  isExtensible,
  type UsesExtensions,
} from './api-base';
import { extensionsMember } from './extension-records';
import type { Service } from './service-api-interfaces';
import { getServices } from './services';

export {
  ExtensionsSchema,
  readExtensions,
  readRecordingExtensions,
  type StoredExtensions,
  writeExtensions,
  writeRecordingExtensions,
} from './extension-records';

/**
 * Keeps named add-on objects on a model in two observable maps, one serialised with the model and
 * one not, and runs callbacks that can fill them. `addExtension` picks the map through
 * `canBeStored`; lookups, disposal and copying then treat both maps as one set. `useExtensions`
 * calls its extenders during construction and again after loading, so an extender can meet a model
 * that already has its extension.
 */
export interface WithExtensions extends Extensible {
  /** Stored with the model. Setting it replaces what it holds. */
  persisted: Map<string, Extension>;
  readonly nonPersisted: Map<string, Extension>;
  /** Nothing is disposed. */
  clearExtensions(): void;
  /** What cannot be cloned is left out, with a word on the console. */
  copyExtensionsTo(host: Extensible, ...cloneArguments: unknown[]): void;
  dispose(): void;
}

const kPersisted = Symbol('stored extensions');
const kNonPersisted = Symbol('other extensions');

type Maps = { [kPersisted]?: Map<string, Extension>; [kNonPersisted]?: Map<string, Extension> };

/**
 * `deep: false` keeps each value the very object that was put in. A deep map would turn plain
 * objects into observable copies, and unread records, which `isUnreadExtension` recognises by
 * identity, would no longer be found.
 */
const makeMap = (): Map<string, Extension> => observable.map<string, Extension>([], { deep: false });

/**
 * An extension is stored with the model when it can be written. The object-graph serialiser writes them as "_persisted" with
 * every save; hosts that write themselves use `writeExtensions` and `readExtensions`.
 */
export const withExtensions =
  () =>
  <Base extends Constructor>(BaseClass: Base): Base & Constructor<WithExtensions> => {
    class ExtensionsMixin extends BaseClass implements WithExtensions {
      // Made when first asked for: extenders may run in the constructor of a class between this and the host.
      get persisted(): Map<string, Extension> {
        const maps = this as Maps;
        maps[kPersisted] ??= makeMap();
        return maps[kPersisted];
      }
      set persisted(extensions: ReadonlyMap<string, Extension>) {
        const { persisted } = this;
        // Copied before `clear()`, since the argument may be the very map held here and would then
        // be empty. The map object itself stays, so earlier references to it see the new entries.
        const entries = [...extensions];
        persisted.clear();
        for (const [id, extension] of entries) persisted.set(id, extension);
      }
      get nonPersisted(): Map<string, Extension> {
        const maps = this as Maps;
        maps[kNonPersisted] ??= makeMap();
        return maps[kNonPersisted];
      }

      /** The stored member. */
      get _persisted(): Map<string, Extension> {
        return this.persisted;
      }
      set _persisted(extensions: ReadonlyMap<string, Extension>) {
        this.persisted = extensions as Map<string, Extension>;
      }

      get extensions(): readonly Extension[] {
        return [...this.persisted.values(), ...this.nonPersisted.values()];
      }

      addExtension(id: string, extension: object): void {
        // Looks in both maps, so one id cannot be added to each. An extender that runs on creation
        // and on loading has to look at the event or ask `hasExtension` before it adds.
        if (this.hasExtension(id)) {
          throw new Error(`setExtension() failed. There is already an extension registered using id: '${id}'`);
        }
        // Decided once, on adding: a reader and writer registered later does not move the
        // extension to the stored map.
        (canBeStored(extension) ? this.persisted : this.nonPersisted).set(id, extension);
      }

      /**
       * Does not dispose what it takes out. An unknown id is ignored.
       */
      removeExtension(id: string): void {
        this.persisted.delete(id);
        this.nonPersisted.delete(id);
      }

      hasExtension(id: string): boolean {
        return this.persisted.has(id) || this.nonPersisted.has(id);
      }

      /**
       * `T` follows from the id and is not tested at run time: a record that could not be read
       * comes back as plain stored data.
       */
      accessExtension<T = unknown>(id: IdOf<T>): T {
        if (!this.hasExtension(id)) throw new Error(`access() failed. There is no extension with id: ${id}`);
        return (this.persisted.get(id) ?? this.nonPersisted.get(id)) as T;
      }

      dispose(): void {
        for (const extension of this.extensions) {
          if (typeof extension?.dispose === 'function') extension.dispose();
        }
        // The base may have no `dispose`, hence the lookup on its prototype. It runs last, so
        // extensions can still use the model while they are disposed.
        (BaseClass.prototype as { dispose?(): void }).dispose?.call(this);
      }

      clearExtensions(): void {
        this.persisted.clear();
        this.nonPersisted.clear();
      }

      copyExtensionsTo(host: Extensible, ...cloneArguments: unknown[]): void {
        for (const [id, extension] of [...this.persisted, ...this.nonPersisted]) {
          if (isCloneable(extension)) {
            const { clone } = extension as { clone(...args: unknown[]): object };
            // `addExtension` throws if a host of this kind already has the id, and it chooses the
            // map for the clone afresh. The clone gets its new host first, then the caller's
            // arguments.
            host.addExtension(id, clone.call(extension, host, ...cloneArguments));
          } else {
            console.warn(`copyExtensionsTo() warning: non-cloneable extension found: ${id}`);
          }
        }
      }
    }
    nameAfter(ExtensionsMixin, BaseClass);
    const member = Object.assign(extensionsMember(), { dataType: 'all' as const, previousNames: ['extensions'] });
    createModelSchema(ExtensionsMixin, {
      _persisted: member,
      [encodePropNameLookupAsKey('extensions', '_persisted')]: member,
    });
    return ExtensionsMixin as unknown as Base & Constructor<WithExtensions>;
  };

/** Calls the extenders when an object is made and when it was read. The class must have `withExtensions`, too. */
export const useExtensions =
  (extenders: readonly Extender[] | (() => readonly Extender[])) =>
  <Base extends Constructor>(BaseClass: Base): Base & Constructor<UsesExtensions> => {
    class UsesExtensionsMixin extends BaseClass implements UsesExtensions {
      // biome-ignore lint/suspicious/noExplicitAny: a mixin passes on whatever its base takes
      constructor(...args: any[]) {
        super(...args);
        requireInterface(this, isExtensible);
        // Constructors of classes derived from this one have not finished yet, so extenders cannot
        // rely on fields set there.
        this.updateExtensions('model instantiated', this);
      }

      updateExtensions(event: ExtensionEvent, model: object): void {
        // A function is asked anew at every event, while an array stays as it was given.
        for (const extend of typeof extenders === 'function' ? extenders() : extenders) {
          handleError(() => extend(event, model), {
            type: 'notify and log',
            id: kProjectErrorNotificationId,
            title: 'A feature is not working',
            errorMessage: message => `Problem encountered when extending ${model.constructor.name}: ${message}`,
          });
        }
      }

      onDeserializeComplete(context?: unknown): void {
        const base = BaseClass.prototype as { onDeserializeComplete?(context?: unknown): void };
        // The base goes first, so extenders meet a model whose own loading steps are done.
        if (isPersistable(this)) base.onDeserializeComplete?.call(this, context);
        this.updateExtensions('model loaded', this);
      }
    }
    nameAfter(UsesExtensionsMixin, BaseClass);
    return UsesExtensionsMixin as unknown as Base & Constructor<UsesExtensions>;
  };

export const serviceExtenders = (retrieve: (service: Service) => readonly Extender[] | undefined): Extender[] =>
  getServices().flatMap(service => retrieve(service) ?? []);

/** Services defined after the class take part, too. */
export const useExtensionsFromServices = (retrieve: (service: Service) => readonly Extender[] | undefined) =>
  useExtensions(() => serviceExtenders(retrieve));

/** The last one, when the test holds for several. */
export function firstExtensionHavingInterface<T>(
  host: unknown,
  test: (extension: unknown) => extension is T,
): T | undefined {
  // With stored extensions a and b and a non-stored c that all pass the test, the result is c,
  // since `extensions` lists the stored ones first.
  return queryInterface(host, isExtensible)?.extensions.findLast(test as (extension: unknown) => boolean) as
    | T
    | undefined;
}

/**
 * A persistable object needs no `_typeId_`. Any other needs one that at least one of the three
 * lookups knows, whichever kind of host it is added to; without it the object is kept but not
 * saved.
 */
const canBeStored = (extension: object): boolean => {
  const { _typeId_ } = extension as Extension;
  if (isPersistable(extension)) return true;
  if (_typeId_ === undefined) return false;
  return [getPluginReadWrite, getProjectPluginReadWrite, getRecordingPluginReadWrite].some(find => find(_typeId_));
};

/**
 * `name` is read-only but configurable, so assignment would fail where `defineProperty` works.
 * `withExtensions()` on a class `Model` gives `ModelExtensionsMixin`, and the message about a
 * failing extender shows such a name.
 */
const nameAfter = (mixin: Constructor, base: Constructor): void =>
  void Object.defineProperty(mixin, 'name', { value: `${base.name}${mixin.name}` });
