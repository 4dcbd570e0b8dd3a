/**
 * What a service can contribute. Everything but the name is optional; whoever shows or runs a kind of contribution asks all
 * services for it, in the order in which they were defined, and follows the list as it grows.
 */
import type { ContextMenuItem } from 'libs/components/context-menu/context-menu-item';
import type { IdOf } from 'libs/utility/id-of';
import type { VarnApi } from 'libs/varn-api/varn-api';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { ProjectModelProvider } from 'libs/varn-project/project-model';
import type { PropertiesPanelPlugin, PropertiesSectionPlugin } from 'libs/varn-properties/models/properties-plugins';
import type { ComponentType } from 'react';
import type { Path } from 'shell/host/host';
import type { MenuItem } from 'shell/page/menu/menu-description';
import type { Extender } from './api-base';
import type { FileExporter } from './export-file-api';

export const kDefaultSidebarToolPriority = 100;
/** Services whose models others build on add to it. */
export const kDefaultProjectModelPriority = 100;

/** What is asked of the chart view that a recording carries. One that could not be read has none of it. */
export interface ChartViewExtension {
  readonly channelDescriptors?: { runPostDeserializationUpgrades?(recording: object): void };
  onLoad?(project: FullProject): void;
  dispose?(): void;
}
export const kChartViewExtensionId = 'chart view' as IdOf<ChartViewExtension>;

/** The order of the tools at "toolbar-right" of the chart view. */
export const ChartViewToolBarRightPriorities = {
  kSamplingButton: 1,
  kToggleSamplingControlWindow: 2,
  kSchedulerButton: 3,
} as const;

export const ChartViewToolBarLeftCollapsePriorities = { kRecordingDevicesUI: 1 } as const;

export enum ServiceEvents {
  kProjectWillChange = 0,
  kProjectHasChanged = 1,
  kActiveChartViewChanged = 2,
  kActiveChartViewClosed = 3,
}

// biome-ignore lint/suspicious/noExplicitAny: each contribution takes props or a model of its own
export type ServiceComponent = ComponentType<any>;

export interface MenuItemTemplate extends Omit<MenuItem, 'submenu' | 'menuId'> {
  submenu?: readonly MenuItemTemplate[];
  /** Its key where an item before it in the menu has its `accelerator`; without one it loses its key then. */
  otherAccelerator?: string;
  /** Gets the date at which its key was pressed, in milliseconds since 1970; none when it was chosen in the menu. */
  click?(pressedAt?: number): unknown;
}

/** One tab of the sidebar. */
export interface SidebarPanel {
  id: string;
  title: string;
  component: ServiceComponent;
  modelProvider?(project: FullProject): object | undefined;
  /** Higher first. */
  priority?: number;
}

export interface ToolbarTool {
  /** "top" when absent. */
  location?: 'top' | 'bottom';
  order: number;
  /** Gets the open project as `project`. */
  component: ServiceComponent;
}

export interface StatusBarTool {
  id: string;
  location: 'left' | 'right';
  /** Lower first; 0 when absent. */
  priority?: number;
  component: ServiceComponent;
  modelProvider?(project: FullProject): unknown;
}

/** How a kind of notification is shown: its id is the service's folder, a slash and a key in capitals. */
export interface NotificationDefinition {
  id: string;
  title: string;
  component: ServiceComponent;
}

export interface LightNotificationDefinition {
  id: string;
  title?: string;
  component: ServiceComponent;
}

/** A tool in the toolbar of a view that takes such. */
export interface ViewPlugin<View = unknown, ViewModel = unknown> {
  targetViewTypes: readonly string[];
  location: string;
  /** Lower first. */
  priority: number;
  component: ServiceComponent;
  canBeShown?(view: View): boolean;
  makeVM(view: View): ViewModel;
}

export const defineViewPlugin = <View, ViewModel>(
  plugin: ViewPlugin<View, ViewModel>,
): ViewPlugin<View, ViewModel> => ({
  ...plugin,
});

export interface Service {
  /** A second service of the same name is ignored. */
  readonly name: string;
  readonly models?: readonly ProjectModelProvider[];
  /** Published under their names, again whenever what they are made from changes. */
  readonly apis?: readonly VarnApi[];
  /** Found by name when a feature opens one as an application modal. */
  readonly views?: readonly { name: string; component: ServiceComponent }[];
  readonly viewPlugins?: readonly ViewPlugin[];
  readonly propertiesPanels?: readonly PropertiesPanelPlugin[];
  readonly propertiesSections?: readonly PropertiesSectionPlugin[];
  readonly sidebarPanels?: readonly SidebarPanel[];
  readonly toolbarTools?: readonly ToolbarTool[];
  readonly statusBarTools?: readonly StatusBarTool[];
  readonly notifications?: readonly NotificationDefinition[];
  readonly lightNotifications?: readonly LightNotificationDefinition[];
  readonly fileExporters?: readonly FileExporter[];
  readonly channelDescriptorsModelProviders?: readonly Extender[];
  readonly channelsPaneModelProviders?: readonly Extender[];

  /** The extension comes as it is written, with its dot. */
  fileImportHandler?(project: FullProject, filePath: Path, extension: string): 'handled' | 'not handled' | undefined;
  /** Called whenever something that it reads changes, also without a project. */
  getMenu?(project?: FullProject): readonly MenuItemTemplate[] | undefined;
  /** The options say what was clicked. */
  getContextMenuItems?(options: object): readonly ContextMenuItem[] | undefined;

  /** Once, when the window starts, with the file that the program was started with. */
  init?(filePath?: Path): unknown;
  initForProject?(project: FullProject): unknown;
  onEvent?(event: ServiceEvents, project?: FullProject): void;
  /** True when the service took the file. */
  tryHandleFile?(filePath: Path): boolean | undefined | Promise<boolean | undefined>;

  dispose?(): void;
  beforeUninit?(project?: FullProject): void;
  beforeUninitAsync?(): Promise<unknown>;
  /** Before `uninitAsync`. */
  uninit?(): void;
  uninitAsync?(): Promise<unknown>;
}
