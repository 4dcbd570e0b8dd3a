/**
 * How to define what a properties tab or a dialog shows:
 *
 *     const RenameDialog = defineViewModel().cancellable({
 *       type: 'app modal',
 *       makeState: (lane: Lane) => ({ lane, name: lane.name }),
 *       makeApplyAction: ({ lane, name }) => new RenameLaneAction({ … }),
 *     });
 *     getAppModalAccess().setActiveModal(new RenameDialog.Type(lane), RenameView);
 *
 * or, from a state that is there and named extensions, `RenameDialog.build(state).addExtension('preview', preview)`.
 */
import { localise } from 'libs/localisation/localise';
import { withExtensions } from 'libs/service-api/api-mixins';
import { type DialogUndoHistory, ModalProjectUndoHistory, ModalUndoHistory } from 'libs/undohistory/modal-undo-history';
import type { AnyUserAction } from 'libs/undohistory/user-action';
import { doHandleError, getErrorObject, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import type { Constructor } from 'libs/varn-mixins/constructor';
import { closeTabOnDispose } from 'libs/varn-properties/models/close-tab-on-dispose';
import type { PropertiesPanelsContainer } from 'libs/varn-properties/models/panels-container';
import { withApplyCancel } from 'libs/varn-properties/models/with-apply-cancel';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';

type Container = PropertiesPanelsContainer | undefined;

/** A view model with a state and extensions, all of which end with it. */
export class ViewModelBase<State = unknown> extends withExtensions()(Object) {
  declare state: State;
  /** What first showed it: properties panels, a modal, or nothing. */
  container: Container;
  readonly disposeFunctions: (() => void)[] = [];
  readonly disposeAsyncFunctions: (() => Promise<unknown>)[] = [];
  private isDisposed = false;

  onDidFirstShow(container?: PropertiesPanelsContainer): void {
    this.container = container;
    for (const extension of this.extensions) extension.onDidFirstShow?.(container);
  }

  /** Once: whoever closes the view does it, and so does the view as it goes. */
  override dispose(): void {
    if (this.isDisposed) return;
    this.isDisposed = true;
    super.dispose();
    for (const run of this.disposeFunctions) run();
  }

  async disposeAsync(): Promise<void> {
    const running = this.disposeAsyncFunctions.map(run => run());
    this.dispose();
    await Promise.all(running);
  }
}

export interface CancellableOptions<State, Args extends unknown[]> {
  makeState?(...args: Args): State;
  /** The one action that stands for all that was done in the view; nothing when there is nothing to apply. */
  makeApplyAction?(state: State, history: ModalUndoHistory): AnyUserAction | undefined;
  /** The user's actions go to the project at once, also when the view stands on a dialog with a history of its own. */
  useProjectHistory?: boolean;
  /** The view is the application's modal, and goes with the view model. */
  type?: 'app modal';
  onBeforeApplyAsync?(state: State, container: Container): Promise<unknown>;
  /** Without `makeApplyAction` this applies the change. */
  onDidApply?(state: State, container: Container): void;
  /** The user chose to cancel. Closing the view in another way only disposes the view model. */
  onDidCancel?(state: State, container: Container): void;
}

/** While it is shown, the user's actions wait in a history of their own. However it ends, the one before is back. */
export interface CancellableViewModel<State> extends ViewModelBase<State> {
  readonly history: DialogUndoHistory;
  apply(): void;
  cancel(): void;
  applyAsync(): Promise<void>;
  cancelAsync(): Promise<void>;
  dismissUI(): void;
}

export interface ViewModelBuilder<Model> {
  readonly viewModel: Model;
  addExtension(id: string, extension: object): ViewModelBuilder<Model>;
}

export interface ViewModelDefinition<State, Args extends unknown[], Model extends ViewModelBase<State>> {
  readonly Type: new (...args: Args) => Model;
  build(state: State): ViewModelBuilder<Model>;
}

export const defineViewModel = () => ({
  /** Its tab closes when it is disposed. */
  default<State = undefined, Args extends unknown[] = []>(
    makeState?: (...args: Args) => State,
  ): ViewModelDefinition<State, Args, ViewModelBase<State>> {
    class DefaultViewModel extends ViewModelBase<State> {
      constructor(...args: Args) {
        super();
        if (makeState) this.state = makeState(...args);
      }
    }
    return define(closeTabOnDispose()(DefaultViewModel as Constructor<ViewModelBase<State>>));
  },

  cancellable<State = undefined, Args extends unknown[] = []>(
    options: CancellableOptions<State, Args>,
  ): ViewModelDefinition<State, Args, CancellableViewModel<State>> {
    const Base = makeCancellable(options) as Constructor<ReturnType<typeof makeCancellable<State, Args>>['prototype']>;
    return define(withApplyCancel()(Base) as unknown as Constructor<CancellableViewModel<State>>);
  },
});

function makeCancellable<State, Args extends unknown[]>(options: CancellableOptions<State, Args>) {
  return class CancellableViewModelBase extends ViewModelBase<State> {
    readonly history: DialogUndoHistory;
    /** Made before anything is disposed: it is made of what was done. */
    private applyAction: AnyUserAction | undefined;

    constructor(...args: Args) {
      super();
      if (options.makeState) this.state = options.makeState(...args);
      this.history = options.useProjectHistory
        ? new ModalProjectUndoHistory()
        : new ModalUndoHistory(() => this.applyAction);
      this.disposeFunctions.push(() => this.history.discard());
    }

    override onDidFirstShow(container?: PropertiesPanelsContainer): void {
      super.onDidFirstShow(container);
      this.history.start();
    }

    apply(): void {
      this.makeApplyAction();
      this.dispose();
      this.doApply();
    }

    async applyAsync(): Promise<void> {
      await options.onBeforeApplyAsync?.(this.state, this.container);
      await this.history.cleanup();
      this.makeApplyAction();
      try {
        await this.doApply();
      } finally {
        await this.disposeAsync();
      }
    }

    cancel(): void {
      options.onDidCancel?.(this.state, this.container);
      this.dispose();
      this.dismissUI();
    }

    async cancelAsync(): Promise<void> {
      options.onDidCancel?.(this.state, this.container);
      await this.disposeAsync();
      this.dismissUI();
    }

    dismissUI(): void {
      if (options.type === 'app modal') getAppModalAccess().dismissActiveModal();
    }

    /** What fails here leaves the view as it is, with all that was done in it. */
    private makeApplyAction(): void {
      if (!(this.history instanceof ModalUndoHistory)) return;
      try {
        this.applyAction = options.makeApplyAction?.(this.state, this.history);
      } catch (error) {
        doHandleError(getErrorObject(error), {
          type: 'notify and log',
          id: kProjectErrorNotificationId,
          title: localise('view-model.not-applied', 'The changes could not be applied'),
        });
        throw error;
      }
    }

    /** The action has been done when this resolves; everything else when it returns. */
    private doApply(): Promise<void> | undefined {
      const applied = this.history.commit();
      options.onDidApply?.(this.state, this.container);
      this.dismissUI();
      return applied;
    }
  };
}

function define<State, Args extends unknown[], Model extends ViewModelBase<State>>(
  Class: Constructor<Model>,
): ViewModelDefinition<State, Args, Model> {
  return {
    Type: Class,
    build(state) {
      const viewModel = new Class();
      viewModel.state = state;
      return builderOf(viewModel);
    },
  };
}

const builderOf = <Model extends ViewModelBase>(viewModel: Model): ViewModelBuilder<Model> => ({
  viewModel,
  addExtension(id, extension) {
    viewModel.addExtension(id, extension);
    return builderOf(viewModel);
  },
});
