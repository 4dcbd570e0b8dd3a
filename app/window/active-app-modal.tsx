import { type ActiveAppModal as Active, kAppModalHeadingId } from 'libs/varn-state/components/app-modal-access';

interface ActiveAppModalProps {
  active: Active;
  onDismiss: () => void;
}

export function ActiveAppModal({ active, onDismiss }: ActiveAppModalProps) {
  const { activeModel, ActiveComponentClass, options } = active;
  const { showCloseButton = false, blockMouseEvents, isModal, useStrongSneezeguard = false } = options;
  return (
    <ActiveComponentClass
      model={activeModel}
      close={{ onClose: onDismiss, button: showCloseButton }}
      headingId={kAppModalHeadingId}
      popupId="App modal"
      show
      passthroughMouseEvents={!blockMouseEvents}
      isModal={typeof isModal === 'boolean' ? () => isModal : isModal}
      useStrongSneezeguard={useStrongSneezeguard}
    />
  );
}
