/** Bases of the project models that show one view. */
import { Persistable } from 'libs/persistence';
import { userAction } from 'libs/undohistory';
import { requireExists } from 'libs/utility/assert';
import type { Constructor } from 'libs/varn-mixins/constructor';
import { action } from 'mobx';
import type { ComponentType } from 'react';
import { SetViewVisibleAction } from './actions/set-view-visible-action';
import type { FullProject } from './project-interfaces';
import type { ProjectView, ViewHost, Views } from './views';

function withSingleView<Base extends Constructor>(BaseClass: Base) {
  abstract class WithSingleView extends BaseClass implements ViewHost {
    abstract readonly name: string;
    /** Stored with the project: never change it. */
    abstract readonly viewType: string;
    /** Whether the user can show or hide the view now. */
    abstract readonly canToggleViewVisible: boolean;
    private hostProject: FullProject | undefined;

    /** Called whenever the view is to be shown; answers the one that is shown already when nothing has changed. */
    abstract createViewModel(): ProjectView;
    abstract createViewComponent(): ComponentType;
    onViewBecameVisible?(makeActive: boolean): void;
    onViewClosed?(): void;

    onCreate(project: FullProject): void {
      this.onLoad(project);
    }
    onLoad(project: FullProject): void {
      this.hostProject = project;
      project.views.addHost(this);
    }

    get views(): Views {
      return requireExists(this.hostProject, 'The view is used before its project is there').views;
    }
    /** Absent while the view is not shown. */
    get view(): ProjectView | undefined {
      return this.hostProject?.views.get(this.viewType);
    }
    get viewVisible(): boolean {
      return this.view !== undefined;
    }

    @userAction uaSetViewVisible(visible: boolean) {
      const { viewType } = this;
      return new SetViewVisibleAction({ project: requireExists(this.hostProject), inputs: { viewType, visible } });
    }

    @action setViewVisible(visible: boolean, makeActive = true): void {
      if (!visible) {
        this.closeView();
        return;
      }
      const view = this.createViewModel();
      if (view !== this.view) {
        this.views.show({ key: this.viewType, view, component: this.createViewComponent() });
      }
      this.onViewBecameVisible?.(makeActive);
    }

    @action closeView(): void {
      const { view } = this;
      if (!view) return;
      this.views.remove(view, true);
      this.onViewClosed?.();
    }
  }
  return WithSingleView;
}

/** For models that write their own record. */
export abstract class SingleViewHost extends withSingleView(Object) {}

/** For models that the object-graph serialiser writes. */
export abstract class SingleViewHostV2 extends withSingleView(Persistable) {}
