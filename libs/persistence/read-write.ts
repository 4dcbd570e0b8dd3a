/**
 * Readers and writers of records that are not left to the object-graph serialiser, by type id. Three tables: for any
 * model's extensions, for project models and for recording extensions. Registering a type id again replaces its entry.
 */
import { z } from 'zod';
import type { Deserialize } from './load';
import type { Serialize } from './save';

export interface PluginReadWrite<Model = unknown> {
  read(json: unknown, deserialize: Deserialize): Model;
  write(model: Model, serialize: Serialize): unknown;
}

/** The reader also gets the project or recording that the record belongs to. */
export interface OwnedPluginReadWrite<Owner = unknown, Model = unknown> {
  read(owner: Owner, json: unknown, deserialize: Deserialize): Model;
  write(model: Model, serialize: Serialize): unknown;
}

const general = new Map<string, PluginReadWrite>();
const ofProjects = new Map<string, OwnedPluginReadWrite>();
const ofRecordings = new Map<string, OwnedPluginReadWrite>();

export function registerPlugin<Model>(typeId: string, readWrite: PluginReadWrite<Model>): void {
  general.set(typeId, readWrite as PluginReadWrite);
}

export function getPluginReadWrite(typeId: string): PluginReadWrite | undefined {
  return general.get(typeId);
}

export function registerProjectPlugin<Project, Model>(
  typeId: string,
  readWrite: OwnedPluginReadWrite<Project, Model>,
): void {
  ofProjects.set(typeId, readWrite as OwnedPluginReadWrite);
}

export function getProjectPluginReadWrite(typeId: string): OwnedPluginReadWrite | undefined {
  return ofProjects.get(typeId);
}

export function registerRecordingPlugin<Recording, Model>(
  typeId: string,
  readWrite: OwnedPluginReadWrite<Recording, Model>,
): void {
  ofRecordings.set(typeId, readWrite as OwnedPluginReadWrite);
}

export function getRecordingPluginReadWrite(typeId: string): OwnedPluginReadWrite | undefined {
  return ofRecordings.get(typeId);
}

/** Any record with a type id; parse with `.loose()` to keep its other members. */
export const PluginSchema = z.object({ _typeId_: z.string() });

/** A record that the object-graph serialiser wrote. */
export const SerialiserPluginSchema = PluginSchema.extend({ objIdx: z.number() });

/** Any value that JSON can hold. */
export const zJson = z.json();
