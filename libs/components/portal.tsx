/** Draws above the page, out of reach of the clipping and stacking of the view that opens it. */
import './portal.css';
import { isTypeableElement } from '@floating-ui/react/utils';
import { type MouseEvent, type ReactNode, useInsertionEffect, useState, type WheelEvent } from 'react';
import { createPortal } from 'react-dom';

const kZIndexOfRoots = '100000';

/** Of all that lies in the roots, so that among popups, menus and dialogs the one that opened last is on top. */
export const kZIndexOfLayers = 999_999_999;

interface PortalProps {
  /** Of the whole layer, with all that is in it. */
  zIndex?: number;
  children?: ReactNode;
  /** The window's own unless what opens it lies in another. */
  page?: Document;
}

function PortalInto({ rootId, zIndex, children, page = document }: PortalProps & { rootId: string }) {
  const [wrapper] = useState(() => page.createElement('div'));

  // Before any other effect: content finds itself on the page when it measures or takes the focus.
  useInsertionEffect(() => {
    const root = page.getElementById(rootId);
    root?.append(wrapper);
    return () => {
      if (root) root.style.zIndex = kZIndexOfRoots;
      wrapper.remove();
    };
  }, []);
  useInsertionEffect(() => {
    const root = page.getElementById(rootId);
    if (root && zIndex !== undefined) root.style.zIndex = String(zIndex);
  });

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: React would hand these on to the view that opens the portal
    <div onWheel={keepWheel} onContextMenu={keepContextMenu}>
      {children}
    </div>,
    wrapper,
  );
}

const keepWheel = (event: WheelEvent) => event.stopPropagation();

function keepContextMenu(event: MouseEvent): void {
  event.stopPropagation();
  // The window would have kept the browser's own menu away.
  if (!isTypeableElement(event.target as Element)) event.preventDefault();
}

export const Portal = (props: PortalProps) => <PortalInto {...props} rootId="portal" />;
export const NotificationPortal = (props: PortalProps) => <PortalInto {...props} rootId="notification-portal" />;

/** Where floating elements are attached: among the popups and dialogs. */
export const floatingRootOf = (element: Element | null | undefined): HTMLElement | undefined =>
  (element?.ownerDocument ?? document).getElementById('portal') ?? undefined;
