/*
 * Keeps a recording's stimulus protocols in an observable map, builds them anew or from a stored
 * record, and registers how that record is read and written. A new model gets a first protocol at
 * once; a stored one is parsed, upgraded if it is old, and then filled. The protocols are handed
 * the shared `devices` object and the model itself, while `devices` reaches them through a
 * callback that returns the map. The `ua` methods have empty bodies and leave their work to the
 * decorators above them.
 */
import { StimulatorStartMode } from 'engine/protocol/enums';
import { generateUniqueName, kAppendParenthesesPolicy } from 'libs/chart-dataset/generate-unique-name';
import { localise } from 'libs/localisation/localise';
import { registerRecordingPlugin } from 'libs/persistence/read-write';
import { requireExists } from 'libs/utility/assert';
import type { Recording } from 'libs/varn-recordings/recording';
import { outputIdsAreEqual } from 'libs/zorbel-sys/zorbel-types';
import { action, observable } from 'mobx';
import { z } from 'zod';
import { StimulatorDevices } from './stimulator-devices';
import {
  createProtocolAction,
  deleteProtocolAction,
  duplicateProtocolAction,
  selectStageOnEnabledProtocolsAction,
} from './stimulator-model-actions';
import { type ProtocolNameValidator, StimulatorProtocol } from './stimulator-protocol';
import { getStimulatorModel } from './util/stimulator-model-access';
import type { NameCheck, ProtocolNameError } from './util/stimulator-types-and-utilities';

/** Stored: never change it. */
const kTypeId = 'StimulatorModel';

/** Stored: never change a number. */
export enum StimulatorModelVersions {
  /**
   * Names in such a record may differ only in capitals, so `withUniqueNames` renames the later
   * ones on reading.
   */
  First = 1,
  ProtocolNameCaseInsensitivity = 2,
  /**
   * Records with a lower number have their conflicting protocols disabled once they are read.
   */
  ConflictOnDisconnectedOutputs = 3,
}

/**
 * A protocol is checked here only for its `name`, which the upgrade needs. The loose object keeps
 * the other keys, which a plain one would strip before `StimulatorProtocol.read` sees them.
 */
export const StimulatorModelSchema = z.object({
  initialProtocolCreated: z.boolean(),
  protocolIdCounter: z.number().int(),
  startMode: z.enum(StimulatorStartMode),
  /** By protocol id. */
  protocolMap: z.record(z.string(), z.looseObject({ name: z.string() })),
  _typeId_: z.literal(kTypeId),
  version: z.enum(StimulatorModelVersions),
});
export type StoredStimulatorModel = z.infer<typeof StimulatorModelSchema>;

/** The stimulus protocols of one recording, which has one such model at a time. `devices` tells where its life stands. */
export class StimulatorModel implements ProtocolNameValidator {
  readonly id = '0';
  readonly _typeId_ = kTypeId;
  readonly version = StimulatorModelVersions.ConflictOnDisconnectedOutputs;
  readonly devices: StimulatorDevices;
  /** By id. */
  readonly protocolMap = observable.map<string, StimulatorProtocol>(undefined, { deep: false });

  /**
   * Adds no protocol itself: `create` and `read` do that once the model exists.
   */
  constructor(
    readonly recording: Recording,
    public initialProtocolCreated = false,
    public protocolIdCounter = 0,
  ) {
    // Passed as a function, so that the protocols are looked up at the time they are needed.
    this.devices = new StimulatorDevices(recording, () => this.protocolMap);
  }

  /**
   * The returned model already holds its first protocol, since `createInitialProtocol` runs
   * without a pause up to its `await`. Only the sync with the devices is still under way.
   */
  static create(recording: Recording): StimulatorModel {
    const model = new StimulatorModel(recording);
    void model.createInitialProtocol();
    return model;
  }

  static read(recording: Recording, record: unknown): StimulatorModel {
    const stored = StimulatorModelSchema.parse(record);
    const protocols = Object.entries(withUniqueNames(stored).protocolMap);
    // Both conditions count. A record with the flag set and no protocols stays empty, as when all
    // were deleted; one with protocols but no flag is treated as having had its first.
    const isNew = !stored.initialProtocolCreated && protocols.length === 0;
    const model = new StimulatorModel(recording, !isNew, stored.protocolIdCounter);
    const { devices } = model;
    devices.setStartMode(stored.startMode);
    // One unreadable protocol gives up the whole model: the devices and the protocols read so far
    // are disposed before the error goes on.
    try {
      // `putProtocol` and not `addProtocol`, so filling the map starts no sync with the devices
      // from here.
      for (const [id, protocol] of protocols) model.putProtocol(id, model.readProtocol(protocol));
    } catch (error) {
      model.dispose();
      throw error;
    }
    // Needs the full map, because each protocol is compared with the others.
    if (stored.version < StimulatorModelVersions.ConflictOnDisconnectedOutputs) {
      model.disableConflictingProtocolsWhenUpgrading();
    }
    if (isNew) void model.createInitialProtocol();
    return model;
  }
  /** Found through its recording: every model has the same id. */
  static fromId(_id: string, _project: unknown, recording: Recording): StimulatorModel {
    return getStimulatorModel(recording);
  }
  /**
   * The newest version is written whatever was read, so the upgrades do not run again on this
   * record.
   */
  write(): StoredStimulatorModel {
    return {
      initialProtocolCreated: this.initialProtocolCreated,
      protocolIdCounter: this.protocolIdCounter,
      startMode: this.devices.startMode,
      protocolMap: Object.fromEntries([...this.protocolMap].map(([id, protocol]) => [id, protocol.write()])),
      _typeId_: kTypeId,
      version: StimulatorModelVersions.ConflictOnDisconnectedOutputs,
    };
  }

  /**
   * A muted protocol "3" with one hidden parameter "amplitude" gives `{ id: '3' }` and `{ id: '3',
   * hides: 'amplitude' }`. The objects are new at each read, so compare them by content.
   */
  get changesWithoutActions(): readonly object[] {
    return this.protocols.flatMap(({ id, isMuted, stages, variables }) => {
      const parameters = stages.flatMap(stage => [...(stage.activeWaveformSettings?.values() ?? [])]);
      const hidden = [...parameters, ...variables.all].filter(one => one.hiddenOnStimControlPanel);
      return [...(isMuted ? [{ id }] : []), ...hidden.map(one => ({ id, hides: one.name }))];
    });
  }

  // Protocols

  get protocols(): StimulatorProtocol[] {
    // A copy, so the map may change while a caller goes through the list.
    return [...this.protocolMap.values()];
  }
  /**
   * Last in order of insertion. After reading, that is the highest id, because object keys that
   * are whole numbers are listed in ascending order: "2" comes before "10".
   */
  get mostRecentProtocol(): StimulatorProtocol | undefined {
    return this.protocols.at(-1);
  }
  get enabledProtocols(): StimulatorProtocol[] {
    return this.devices.enabledProtocols;
  }
  getProtocol(protocolId: string): StimulatorProtocol | undefined {
    return this.protocolMap.get(protocolId);
  }
  getProtocolOrThrow(protocolId: string): StimulatorProtocol {
    return requireExists(this.getProtocol(protocolId), 'Could not find protocol of given id');
  }
  /** A child window has only a stand-in for the protocol. */
  requireFullProtocol({ id }: { id: string }): StimulatorProtocol {
    return requireExists(this.getProtocol(id), 'protocol undefined');
  }

  /**
   * The protocol can be found as soon as this is called; the promise ends later, when its outputs
   * have synced.
   */
  async addProtocol(protocol: StimulatorProtocol): Promise<void> {
    this.putProtocol(protocol.id, protocol);
    await protocol.protocolOutputs.syncWithDeviceAfterEnableChange();
  }
  /** What it plays ends. */
  @action removeProtocol(protocol: StimulatorProtocol): void {
    protocol.stopStimulus();
    this.protocolMap.delete(protocol.id);
    protocol.dispose();
  }
  @action private putProtocol(id: string, protocol: StimulatorProtocol): void {
    this.protocolMap.set(id, protocol);
  }

  /**
   * A counter of 3 gives "3" and becomes 4. Removing a protocol does not lower it, so an id comes
   * back only through `restoreProtocolId`.
   */
  createProtocolId(): string {
    return String(this.protocolIdCounter++);
  }
  /**
   * For "3", an undo sets the counter to 3, so that the next protocol is "3" again; otherwise it
   * becomes 4, just past the id. The id must be numeric.
   */
  restoreProtocolId(protocolId: string, isUndo: boolean): void {
    this.protocolIdCounter = Number(protocolId) + (isUndo ? 0 : 1);
  }

  /**
   * Spaces around the name do not count, and a name of spaces alone is empty. All protocols are
   * compared, so a protocol's own present name is taken too.
   */
  validatePotentialProtocolName(newName: string): NameCheck<ProtocolNameError> {
    const name = newName.trim();
    if (!name) return { success: false, error: 'emptyProtocolName' };
    const isTaken = this.protocols.some(protocol => protocol.areNamesEqual(name));
    return isTaken ? { success: false, error: 'protocolAlreadyExists' } : { success: true };
  }
  generateUniqueProtocolName(name: string): string {
    return uniqueName(
      name,
      this.protocols.map(protocol => protocol.name),
    );
  }

  /** Tied to the devices that the recording begins with. */
  async createInitialProtocol(): Promise<void> {
    const name = localise('stimulator-model.initial-protocol.name', 'Default protocol');
    const protocol = this.makeProtocol(this.createProtocolId(), this.generateUniqueProtocolName(name), true);
    const added = this.addProtocol(protocol);
    // Before the devices have answered: a recording that is saved meanwhile must not get another one.
    this.initialProtocolCreated = true;
    // A sync that fails rejects here, when the protocol and the flag are already in place.
    await added;
  }
  /**
   * Only builds the protocol; the caller puts it in the map with `addProtocol`. The one `devices`
   * object fills three parameters.
   */
  makeProtocol(id: string, name: string, isInitialProtocol = false): StimulatorProtocol {
    const { recording, devices } = this;
    return StimulatorProtocol.create({ id, name }, recording, devices, devices, devices, this, isInitialProtocol);
  }
  readProtocol(record: unknown): StimulatorProtocol {
    const { recording, devices } = this;
    return StimulatorProtocol.read(record, recording, devices, devices, devices, this);
  }

  /** Earlier versions let protocols share outputs that were not there. */
  private disableConflictingProtocolsWhenUpgrading(): void {
    // Protocols without outputs cannot share one.
    const enabled = this.enabledProtocols.filter(({ allOutputProxies }) => allOutputProxies.length > 0);
    const share = (a: StimulatorProtocol, b: StimulatorProtocol) =>
      a.allOutputProxies.some(one => b.allOutputProxies.some(other => outputIdsAreEqual(one, other)));
    // Both sides of a clash are listed: if A and B share an output and C has its own, A and B are
    // disabled.
    const conflicting = enabled.filter(one => enabled.some(other => other !== one && share(one, other)));
    // Not awaited, because `read` hands back its model synchronously.
    for (const protocol of conflicting) void protocol.disableForConflict();
  }

  @selectStageOnEnabledProtocolsAction
  async uaSelectStageOnEnabledProtocols(_stageName: string): Promise<void> {}
  @createProtocolAction
  async uaCreateNewProtocol(): Promise<void> {}
  /**
   * An `id` is enough, the same shape that `requireFullProtocol` accepts.
   */
  @deleteProtocolAction
  async uaDeleteProtocol(_protocol: { id: string }): Promise<void> {}
  @duplicateProtocolAction
  async uaDuplicateProtocol(_protocol: { id: string }): Promise<void> {}

  /** Its protocols can still be read and written: the recording may come back. */
  dispose(): void {
    this.devices.dispose();
    for (const protocol of this.protocols) protocol.dispose();
  }
}

/** Names that differ only in their capitals clash. */
const uniqueName = (name: string, taken: readonly string[]): string =>
  generateUniqueName(name, taken, kAppendParenthesesPolicy, true);

/**
 * Names are settled in order, each against those before it: of "Pulse" and "pulse" the first stays
 * and the second is renamed. The stored record is copied, not changed.
 */
function withUniqueNames(stored: StoredStimulatorModel): StoredStimulatorModel {
  if (stored.version !== StimulatorModelVersions.First) return stored;
  const taken: string[] = [];
  const protocols = Object.entries(stored.protocolMap).map(([id, protocol]) => {
    const name = uniqueName(protocol.name, taken);
    // The new name, not the stored one, so that later protocols cannot clash with a name made
    // here.
    taken.push(name);
    return [id, { ...protocol, name }];
  });
  return { ...stored, protocolMap: Object.fromEntries(protocols) };
}

// Runs when this module is imported. `read` can be passed without its class because it uses no
// `this`.
registerRecordingPlugin<Recording, StimulatorModel>(kTypeId, {
  read: StimulatorModel.read,
  write: model => model.write(),
});
