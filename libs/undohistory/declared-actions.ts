/**
 * Model methods declared as actions: a definition says what a call stores and how that is done, undone and described, and
 * takes the place of the method's body. `recordingActionAsync` is for steps that are awaited.
 *
 *     @recordingAction({
 *       actionUuid: '3f0c…', actionName: 'Rename protocol', actionType: ActionType.Stimulator,
 *       schema: z.object({ protocolId: z.string(), oldName: z.string(), newName: z.string() }),
 *       store(this: Protocol, name: string) {
 *         return { recording: this.recording, inputs: { protocolId: this.id, oldName: this.name, newName: name } };
 *       },
 *       getTarget: ({ recording, protocolId }) => recording.protocols.getOrThrow(protocolId),
 *       do: ({ target, newName }) => target.setName(newName),
 *       undo: ({ target, oldName }) => target.setName(oldName),
 *       getDescriptions: ({ newName }) => ({ short: 'Rename protocol', long: `to ${newName}` }),
 *     })
 *     uaSetName(_name: string): void {}
 */
import type { Constructor } from 'libs/varn-mixins/constructor';
import { z } from 'zod';
import { userActionClass } from './action-class';
import type { CollapseRepeatedActions } from './action-members';
import { type ActionRecording, ProjectUserActionV2, RecordingUserActionV2 } from './owned-actions';
import type { ActionDescriptions, ActionType } from './undohistory-interfaces';
import { runUserAction } from './user-action-markers';

/** `Subject` is {recording} or {project}. */
export interface ActionDefinition<
  Model,
  Args extends unknown[],
  Subject extends object,
  Inputs extends object,
  Target,
> {
  /** The stored type id: never change it. */
  actionUuid: string;
  /** Stored beside it, for those who read a stream by eye. */
  actionName: string;
  actionType: ActionType;
  /** Of the inputs, under their stored names. */
  schema: z.ZodType<Inputs>;
  /** Gets the call's arguments. An error ends the call, and nothing is recorded. */
  store(this: Model, ...args: Args): Subject & { inputs: Inputs };
  /** Finds the object to change, also in a later session. An error fails the action. */
  getTarget(given: Subject & Inputs): Target;
  do(given: Subject & Inputs & { target: Target }): unknown;
  undo(given: Subject & Inputs & { target: Target }): unknown;
  getDescriptions(given: Subject & Inputs & { target: Target }): ActionDescriptions;
  /** For quick series of calls. Only actions on the same target are asked. */
  collapseRepeatedActions?: {
    actionCanBeCollapsed(newer: Inputs, current: Inputs, msBetween: number): boolean;
    /** The inputs to take over from the newer action: not those that undo restores. */
    updateToLatestState(newer: Inputs): Partial<Inputs>;
  };
  /** Why the action can be neither undone nor redone at present. The action itself is for questions to the history. */
  blockUndoRedo?(given: Subject & Inputs & { target: Target | undefined }, action: object): string | undefined;
}

type MethodMarker<Model, Args extends unknown[]> = <Result extends void | Promise<void>>(
  method: (this: Model, ...args: Args) => Result,
  context: ClassMethodDecoratorContext<Model>,
) => (this: Model, ...args: Args) => Result;

export const recordingAction = <
  Model,
  Args extends unknown[],
  Recording extends ActionRecording,
  Inputs extends object,
  Target,
>(
  definition: ActionDefinition<Model, Args, { recording: Recording }, Inputs, Target>,
): MethodMarker<Model, Args> => declareAction(definition, RecordingUserActionV2, 'recording', false);

export const recordingActionAsync = <
  Model,
  Args extends unknown[],
  Recording extends ActionRecording,
  Inputs extends object,
  Target,
>(
  definition: ActionDefinition<Model, Args, { recording: Recording }, Inputs, Target>,
): MethodMarker<Model, Args> => declareAction(definition, RecordingUserActionV2, 'recording', true);

export const projectAction = <Model, Args extends unknown[], Project extends object, Inputs extends object, Target>(
  definition: ActionDefinition<Model, Args, { project: Project }, Inputs, Target>,
): MethodMarker<Model, Args> => declareAction(definition, ProjectUserActionV2, 'project', false);

/** What both bases have in common: the target is the recording or project. */
type OwnedAction = RecordingUserActionV2;

function declareAction<Model, Args extends unknown[], Subject extends object, Inputs extends object, Target>(
  definition: ActionDefinition<Model, Args, Subject, Inputs, Target>,
  BaseClass: typeof RecordingUserActionV2 | typeof ProjectUserActionV2,
  subjectKey: 'recording' | 'project',
  isAsync: boolean,
): MethodMarker<Model, Args> {
  const { actionUuid, actionName, actionType, collapseRepeatedActions, blockUndoRedo } = definition;

  class DeclaredAction extends (BaseClass as unknown as Constructor<OwnedAction>) {
    static schema = z.object({ inputs: definition.schema });
    override isAsync = isAsync;
    inputs = {} as Inputs;

    override getActionType(): ActionType {
      return actionType;
    }
    override storeInputs(inputs: Inputs): void {
      this.inputs = definition.schema.parse(inputs);
    }
    override getDescriptions(): ActionDescriptions {
      return definition.getDescriptions(this.withTarget());
    }
    override do(): unknown {
      return definition.do(this.withTarget());
    }
    override undo(): unknown {
      return definition.undo(this.withTarget());
    }

    override get blockUndoRedo(): string | undefined {
      // An action that was read gets its subject only when it is about to be undone or redone.
      if (!blockUndoRedo || !Reflect.get(this, subjectKey)) return undefined;
      return blockUndoRedo({ ...this.given(), target: this.findTarget() }, this);
    }

    override get collapseRepeatedActions(): CollapseRepeatedActions | undefined {
      if (!collapseRepeatedActions) return undefined;
      return {
        actionCanBeCollapsed: (newer: DeclaredAction) => {
          const target = this.findTarget();
          const isSame = target !== undefined && target === newer.findTarget();
          const msBetween = Date.parse(newer.date) - Date.parse(this.date);
          return isSame && collapseRepeatedActions.actionCanBeCollapsed(newer.inputs, this.inputs, msBetween);
        },
        updateToLatestState: (newer: DeclaredAction) => {
          this.inputs = { ...this.inputs, ...collapseRepeatedActions.updateToLatestState(newer.inputs) };
        },
      };
    }

    private given(): Subject & Inputs {
      return { ...this.inputs, [subjectKey]: this.target } as unknown as Subject & Inputs;
    }
    private withTarget(): Subject & Inputs & { target: Target } {
      const given = this.given();
      return { ...given, target: definition.getTarget(given) };
    }
    private findTarget(): Target | undefined {
      try {
        return definition.getTarget(this.given());
      } catch {
        return undefined;
      }
    }
  }
  const Declared = userActionClass(actionUuid, actionName)(DeclaredAction);

  return () =>
    function (this: Model, ...args: Args) {
      return runUserAction(() => new Declared(definition.store.apply(this, args))) as never;
    };
}
