/** Puts the annotations into the program: their list, the properties of the active one, menus, and the key that adds one. */
import './annotation-display-toggle';
import { kMenuGroupPriorities } from 'app/support/menu-groups';
import type { ContextMenuItem } from 'libs/components/context-menu/context-menu-item';
import { kCommonTxtMenuCommands, kCommonTxtMenuView } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import {
  kDefaultProjectModelPriority,
  type MenuItemTemplate,
  type SidebarPanel,
} from 'libs/service-api/service-api-interfaces';
import { type FullProject, queryFullProject } from 'libs/varn-project/project-interfaces';
import { makeSidebarTabItem } from 'libs/varn-sidebar/sidebar-tab-item';
import { getChartViewAccess } from 'services/chart/models/chart-view-access';
import { getAnnotationServiceContextMenu } from './annotation-context-menu';
import { getProjectAnnotationsModel, kAnnotationPropertiesId, kAnnotationsModelId } from './annotation-interfaces';
import { AnnotationProperties, kAnnotationPropertiesTitle } from './annotation-properties';
import { makeAnnotationPropertiesViewModelWithPreview } from './annotation-properties-state';
import { AnnotationsList, kAnnotationsListTitle } from './annotations-list';
import { AnnotationsProjectModel } from './annotations-project-model';
import { tellThatNothingWasMarked } from './nothing-marked';

/**
 * One instance, made at the foot of the file, serves whichever project is open: no project is kept
 * here, and the panels and the menu look up the annotations model from the project they are
 * handed. So nothing needs clearing when another project is opened.
 */
export class ServiceImpl extends ServiceBase {
  /**
   * The factory makes a new model at each call, so projects do not share a next annotation or a
   * search.
   */
  readonly models = [
    {
      id: kAnnotationsModelId,
      modelFactory: () => new AnnotationsProjectModel(),
      persisted: true,
      priority: kDefaultProjectModelPriority + 10,
    },
  ];
  readonly sidebarPanels: SidebarPanel[] = [
    {
      id: 'AnnotationsList',
      title: kAnnotationsListTitle,
      component: AnnotationsList,
      // Gives undefined for a project without the annotations model, and then AnnotationsList
      // draws nothing.
      modelProvider: project => getProjectAnnotationsModel(project)?.list,
      priority: 110,
    },
  ];
  readonly propertiesPanels = [
    {
      id: kAnnotationPropertiesId,
      title: kAnnotationPropertiesTitle,
      component: AnnotationProperties,
      // The argument is untyped, so it goes through queryFullProject before the model is looked
      // up. Without a model the answer is falsy, and no view model is built around a missing one.
      modelProvider(openProject: unknown) {
        const access = getProjectAnnotationsModel(queryFullProject(openProject));
        return access && makeAnnotationPropertiesViewModelWithPreview(access);
      },
    },
  ];

  getContextMenuItems(options: object): ContextMenuItem[] {
    return getAnnotationServiceContextMenu(options);
  }

  /**
   * A snapshot: labels, `isShown` and `enabled` are worked out while the menu is built. What can
   * change until the click, such as the refusal, is asked for again in the handler.
   */
  getMenu(openProject?: FullProject): MenuItemTemplate[] {
    const project = openProject && queryFullProject(openProject);
    if (!project) return [];
    const chart = getChartViewAccess(project);
    const model = getProjectAnnotationsModel(project);
    // Without a chart the annotations count as hidden, so the entry reads "Show" and its click
    // does nothing.
    const isShown = chart?.getDisplayConfig('showAnnotations') ?? false;
    // Two of the entries below spread this, so both carry the same label and priority and name the
    // same menu.
    const ofView = { label: kCommonTxtMenuView, priority: kMenuGroupPriorities.kGroupView };
    return [
      {
        ...ofView,
        submenu: [
          { type: 'separator', priority: 25 },
          {
            label: isShown
              ? localise('annotation-service.hide.annotations', 'Hide A&nnotations')
              : localise('annotation-service.show.annotations', 'Show A&nnotations'),
            priority: 26,
            accelerator: 'CmdorCtrl+Shift+T',
            // Sets the opposite of what the label was built from, so that the click does what the
            // user read, even if the setting changed meanwhile.
            click: () => chart?.uaSetDisplayConfig('showAnnotations', !isShown),
          },
        ],
      },
      {
        ...ofView,
        submenu: [
          { type: 'separator' },
          makeSidebarTabItem(project, kAnnotationsListTitle, {
            label: `&${kAnnotationsListTitle}`,
            accelerator: 'CmdOrCtrl+T',
          }),
        ],
      },
      {
        label: kCommonTxtMenuCommands,
        priority: kMenuGroupPriorities.kGroupCommands,
        submenu: [
          {
            label: localise('annotation-service.menu.add.annotation', 'A&dd Annotation'),
            accelerator: 'F4',
            // Also to say why it marks nothing.
            enabled: model !== undefined && (model.canAddNextAnnotation() || model.refusal !== undefined),
            // The time of the press is passed on so that the mark stands where the key was struck,
            // not where the data are once the handler runs. The time-limited method also drops a
            // second F4 within 250 ms. A refusal comes first: it is told to the user and nothing
            // is added.
            click: pressedAt => {
              const refusal = model?.refusal;
              if (refusal !== undefined) tellThatNothingWasMarked(refusal);
              else model?.addNextTimeLimitedAnnotation({ pressedAt });
            },
          },
        ],
      },
    ];
  }
}

// Runs on import: loading this module is what registers the service.
defineService(new ServiceImpl('Annotation View'));
