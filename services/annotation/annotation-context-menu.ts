/** What the context menu of the lanes offers for annotations. */
import type { ContextMenuItem } from 'libs/components/context-menu/context-menu-item';
import { localise } from 'libs/localisation/localise';
import type { Annotation } from 'libs/varn-annotations/annotation';
import { getAnnotations } from 'libs/varn-annotations/annotations-access';
import type { ChannelsMenuContext } from 'libs/varn-channels/channels-interfaces';

/**
 * Builds the items from the context it is handed. A type other than 'channels', or a context
 * without channels, gives an empty list; otherwise creating comes before removing, and either item
 * may be missing.
 */
export function getAnnotationServiceContextMenu(options: Partial<ChannelsMenuContext>): ContextMenuItem[] {
  const { type, channels, selectionUnderCursor: selection } = options;
  if (type !== 'channels' || !channels) return [];
  const annotations = getAnnotations(channels.dataset);
  const annotation = options.annotationUnderCursor as Annotation | undefined;
  const items: ContextMenuItem[] = [];
  // Only a selection without width, with equal left and right positions, offers creation. Without
  // a selection the optional chain gives undefined and the item is left out.
  if (selection?.leftTickPos.isEqualTo(selection.rightTickPos)) {
    items.push({
      label: localise('annotation-service-context-menu.create', 'Create annotation'),
      ariaLabel: localise(
        'annotation-service-context-menu.create.aria',
        'Create a new annotation in the current selection',
      ),
      enabled: true,
      callback: () => void annotations?.uaCreateFromSelection(channels),
    });
  }
  // With no annotation under the cursor, or one that can't be deleted, the item is missing rather
  // than greyed out.
  if (annotation?.canBeDeleted) {
    items.push({
      label: localise('annotation-service-context-menu.remove', 'Remove annotation'),
      ariaLabel: localise('annotation-service-context-menu.remove.aria', 'Remove the selected annotation'),
      enabled: true,
      callback: () => void annotations?.uaDelete(annotation),
    });
  }
  return items;
}
