/**
 * The bases of user actions. Actions on a recording or on the project derive from those in `owned-actions`.
 *
 * Two stored forms stand side by side: `UserActionV2` writes a record of its own, `UserAction` leaves that to the
 * object-graph serialiser. New actions take the first.
 */
import { UserActionBase } from 'libs/legacy-serialiser/format/actions/action-bases';
import type { Deserialize } from 'libs/persistence/load';
import type { Serialize } from 'libs/persistence/save';
import type { JsonObject } from 'libs/serialiser/model-schema';
import { kProductUpgradeNeeded, VarnError } from 'libs/varn-errors/varn-error';
import { z } from 'zod';
import { actionExtender, type ExtensionData } from './action-extender';
import { withActionMembers, withFlags } from './action-members';
import { FollowedNamesSchema } from './name-keepers';
import { UserActionFlags, UserActionKind } from './undohistory-interfaces';

export { UserActionBase } from 'libs/legacy-serialiser/format/actions/action-bases';
export { userActionClass } from './action-class';
export { runUserAction, userAction } from './user-action-markers';

export type AnyUserAction = UserAction | UserActionV2;

const kRecordVersion = 1;

export const ActionBaseSchema = z.looseObject({
  _typeId_: z.string(),
  date: z.string(),
  flags: z.number().optional(),
  version: z.number().optional(),
});

export const UserActionSchema = ActionBaseSchema.extend({
  actionType: z.number().optional(),
  user: z.string().optional(),
  userActionKind: z.enum(UserActionKind).optional(),
  _shortDescription: z.string().optional(),
  _longDescription: z.string().optional(),
  extensionData: z.record(z.string(), z.unknown()).optional(),
  followedNames: FollowedNamesSchema.optional(),
  recordedThen: z.object({ begun: z.number(), ended: z.number() }).optional(),
});

export abstract class UserAction extends withActionMembers(withFlags(UserActionBase)) {}

/** What user actions and the records of their undoing have in common. */
class ActionRecord {
  static readonly _typeId_?: string;
  static readonly actionName?: string;

  /** With the type id, tells stored actions apart. */
  date = new Date().toISOString();
  flags: number = UserActionFlags.kDefault;
  version = kRecordVersion;

  get _typeId_(): string {
    return (this.constructor as typeof ActionRecord)._typeId_ ?? '';
  }
  /** For those who read a stream by eye. */
  get actionName(): string | undefined {
    return (this.constructor as typeof ActionRecord).actionName;
  }

  isAMatchBase(other: unknown): boolean {
    const { _typeId_, date } = (other ?? {}) as Partial<ActionRecord>;
    return _typeId_ === this._typeId_ && date === this.date;
  }

  baseWrite(): JsonObject {
    const { date, flags, _typeId_, actionName, version } = this;
    return { date, flags, _typeId_, actionName, version };
  }

  read(data: JsonObject, _deserialize: Deserialize): void {
    const { date, flags, version = kRecordVersion, _typeId_ } = ActionBaseSchema.parse(data);
    if (version > kRecordVersion) {
      throw new VarnError(kProductUpgradeNeeded, { cause: `An action "${_typeId_}" is stored at version ${version}` });
    }
    this.date = date;
    if (flags) this.flags = flags;
  }
}

export class UserActionBaseV2 extends withFlags(ActionRecord) {}

/**
 * An action that writes its own record: the members named by the class's `static schema`, a zod object, or what its `write`
 * and `read` make of them.
 */
export abstract class UserActionV2 extends withActionMembers(UserActionBaseV2) {
  /** The action is awaited, and others may follow it through the action extender. */
  isAsync = false;
  extensionData: ExtensionData | undefined;

  /** The object that the action changes. */
  abstract get target(): object;

  write(_serialize: Serialize): JsonObject {
    const members = this as unknown as JsonObject;
    return Object.fromEntries(Object.keys(this.schema?.shape ?? {}).map(name => [name, members[name]]));
  }

  override read(data: JsonObject, deserialize: Deserialize): void {
    super.read(data, deserialize);
    const stored = UserActionSchema.parse(data);
    this.actionType = stored.actionType;
    this.user = stored.user ?? '';
    this.userActionKind = stored.userActionKind ?? this.userActionKind;
    this._shortDescription = stored._shortDescription;
    this._longDescription = stored._longDescription;
    this.extensionData = stored.extensionData;
    this.followedNames = stored.followedNames;
    this.recordedThen = stored.recordedThen;
    Object.assign(this, this.schema?.parse(data));
  }

  override baseWrite(): JsonObject {
    const { actionType, user, userActionKind, _shortDescription, _longDescription, extensionData } = this;
    const { followedNames, recordedThen } = this;
    return {
      ...super.baseWrite(),
      ...{ actionType, user, userActionKind, _shortDescription, _longDescription, extensionData },
      ...(followedNames && { followedNames }),
      ...(recordedThen && { recordedThen }),
    };
  }

  /** The whole record. */
  doWrite(serialize: Serialize): JsonObject {
    return { ...this.baseWrite(), _typeId_: this._typeId_, ...this.write(serialize) };
  }

  protected override runDo(restoring?: boolean): unknown {
    return this.isAsync ? this.doExtended(restoring) : super.runDo(restoring);
  }

  protected override runRedo(): unknown {
    if (!this.isAsync) return super.runRedo();
    return this.extended(
      () => super.runRedo(),
      'postDo',
      () => this.undo(),
    );
  }

  protected override runUndo(): unknown {
    if (!this.isAsync) return super.runUndo();
    return this.extended(
      () => super.runUndo(),
      'postUndo',
      () => super.runRedo(),
    );
  }

  private async doExtended(restoring?: boolean): Promise<void> {
    this.extensionData = await actionExtender.obtainStateToPersistBeforeDo(this.target, this._typeId_);
    await this.extended(
      () => this.do(restoring),
      'postDo',
      () => this.undo(),
    );
  }

  /** When a follower fails, the step fails as a whole: the action and the followers before go back to where they were. */
  private async extended(step: () => unknown, hook: 'postDo' | 'postUndo', takeBack: () => unknown): Promise<void> {
    const tellFollowers = (of: 'postDo' | 'postUndo') =>
      actionExtender[of](this.target, this._typeId_, this.extensionData ?? {});
    await step();
    try {
      await tellFollowers(hook);
    } catch (error) {
      await takeBack();
      await tellFollowers(hook === 'postDo' ? 'postUndo' : 'postDo').catch(() => {}); // by the one that failed before
      throw error;
    }
  }

  private get schema(): z.ZodObject | undefined {
    return (this.constructor as { schema?: z.ZodObject }).schema;
  }
}
