/** Turns a component into the content of a popup that opens beside the element it stands in. */
import { autoUpdate } from '@floating-ui/react';
import type { Rect2d } from 'libs/geometry';
import { type ComponentType, useEffect, useLayoutEffect, useReducer, useRef, useState } from 'react';
import { maybeBoundingClientRect } from '../container-rect';
import { PopoverErrorBoundary } from '../popover-error';
import { Portal } from '../portal';
import { getDisplayName } from './get-display-name';
import { Popup, type PopupProps } from './popup';

/** For owners that open and close the popup themselves. What the popup does not know is handed on to the content. */
export const withPopupBase =
  () =>
  <P extends object>(Content: ComponentType<P>): ComponentType<PopupProps & Omit<P, keyof PopupProps>> => {
    const WithPopup = ({ show, at, zIndex, children, ...rest }: PopupProps) => {
      const placeholder = useRef<HTMLSpanElement>(null);
      const [anchor, setAnchor] = useState<Rect2d>();
      const [, redraw] = useReducer((count: number) => count + 1, 0);
      const page = placeholder.current?.ownerDocument;

      // Whatever drew this again may have moved the anchor, too.
      useLayoutEffect(() => {
        if (!show) return;
        const rect = maybeBoundingClientRect(placeholder.current?.parentElement)
          .map(found => (at ? found.moveTo(at) : found))
          .unwrapOrUndefined();
        if (rect && !anchor?.equals(rect)) setAnchor(rect);
      });
      useEffect(() => {
        const element = placeholder.current?.parentElement;
        // The window, a scrolled view or what stands beside the anchor may move it as well.
        return show && element ? autoUpdate(element, element, redraw) : undefined;
      }, [show]);

      return (
        <>
          <span ref={placeholder} hidden />
          {show && anchor && (
            <Portal zIndex={zIndex} page={page}>
              <Popup
                {...rest}
                placementRect={anchor}
                WrappedComponent={Content as unknown as ComponentType<object>}
                page={page}
              >
                {children && <PopoverErrorBoundary>{children}</PopoverErrorBoundary>}
              </Popup>
            </Portal>
          )}
        </>
      );
    };
    WithPopup.displayName = `withPopup(${getDisplayName(Content)})`;
    return WithPopup as unknown as ComponentType<PopupProps & Omit<P, keyof PopupProps>>;
  };

/** What views use. It enters nothing in the list of active popups: those who want that add `withUpdateActivePopup`. */
export const withPopup = withPopupBase;
