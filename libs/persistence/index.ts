/**
 * How to declare a persistable class
 *
 *     @persistableClass('Readout')
 *     class Readout extends Persistable {
 *       @varnSerializable() @observable accessor name = '';                  // plain value, part of the settings
 *       @varnSerializable({ dataType: 'data' }) accessor lastValue = 0;      // left out of settings-only saves
 *       @varnSerializable(objectOrRef()) accessor signal: Signal | undefined;          // may be shared
 *       @varnSerializable(list(objectNoRefs())) @observable accessor marks: Mark[] = [];  // owned by this object
 *       @varnSerializable(object(Position), { previousNames: ['pos'] }) accessor position = new Position();
 *       selected = false;                                                    // not stored
 *     }
 *
 * - The type id is stored in files: it is given as a text, used once, and never changed.
 * - The constructor must work without arguments. Never declare `_typeId_` or `version` again.
 * - `objectOrRef` and `objectNoRefs` find the class by its stored type id; `object` stores a plain part of known class.
 * - Mixins and base classes declare their own members; only the most derived class gets `@persistableClass`.
 *
 * To change what is stored, keep the old layout as a class and add a version with the step that leads to it:
 *
 *     class ReadoutV1 extends Persistable { @varnSerializable() accessor title = ''; }
 *
 *     @persistableClass('Readout', [], [
 *       { version: 1, schema: ReadoutV1 },
 *       { version: 2, upgrade: (readout: Readout & ReadoutV1) => { readout.name = readout.title; } },
 *     ])
 *
 * Write with `createSerialize(new PersistenceContextImpl())` (./save), read with `createDeserialize` or
 * `varnDeserialize` (./load). `onBeforeSerializeAsync` is awaited before a save; `onDeserializeComplete` runs when the
 * whole document was read and upgraded. `example.test.ts` shows all of it.
 */

export { primitive } from 'libs/serialiser/primitive';
export { isoDateTime, list, map, object } from 'libs/serialiser/prop-types';
export { serializable } from 'libs/serialiser/serializable';
export { Persistable } from './persistable';
export { persistableClass } from './persistable-class';
export { objectNoRefs, objectOrRef } from './references';
export { varnSerializable } from './varn-serializable';
