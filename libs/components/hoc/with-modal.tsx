import { type ComponentType, createElement } from 'react';
import { getMenuBarHeight } from '../menu-bar-height';
import { NotificationPortal, Portal } from '../portal';
import { useRedrawOnResize } from '../use-redraw-on-resize';
import { getDisplayName } from './get-display-name';
import { Modal, type ModalProps, ResponsiveModal } from './modal';
import { getModalStyle, kDefaultModalBuffer, type ModalOptions, ModalType } from './modal-size';

interface ShowProps {
  /** The dialog exists only while it is true. */
  show?: boolean;
}

/** Turns a view into a dialog. What the dialog does not know is handed on to the view. */
export const withModal =
  (buffer = kDefaultModalBuffer, options: ModalOptions = { type: ModalType.FullScreen }) =>
  <P extends object>(View: ComponentType<P>): ComponentType<ShowProps & ModalProps & Omit<P, keyof ModalProps>> => {
    const Root = options.type === ModalType.Header ? NotificationPortal : Portal;
    const Dialog = options.type === ModalType.ResponsiveCentered ? ResponsiveModal : Modal;

    const WithModal = ({ show, ...rest }: ShowProps & ModalProps) => {
      useRedrawOnResize(show);
      if (!show) return null;
      const { innerWidth: w, innerHeight: h } = window;
      // The page begins below the menu bar, where there is one.
      const menuBarHeight = getMenuBarHeight(document);
      const style = getModalStyle({ w, h, menuBarHeight }, buffer, options);
      return createElement(
        Root,
        undefined,
        <Dialog {...rest} WrappedComponent={View as unknown as ComponentType<object>} style={style} />,
      );
    };
    WithModal.displayName = `withModal(${getDisplayName(View)})`;
    return WithModal as unknown as ComponentType<ShowProps & ModalProps & Omit<P, keyof ModalProps>>;
  };
