/** Gives recordings their regions, and offers to make and remove them in the menu of the lanes. */
import type { ContextMenuItem } from 'libs/components/context-menu/context-menu-item';
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import { getRegionServiceContextMenu } from './region-service-context-menu';

export const kRegionServiceId = 'Region';

export class ServiceImpl extends ServiceBase {
  getContextMenuItems(options: object): ContextMenuItem[] {
    return getRegionServiceContextMenu(options);
  }
}

defineService(new ServiceImpl(kRegionServiceId));
