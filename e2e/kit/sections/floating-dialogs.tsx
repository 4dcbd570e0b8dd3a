/*
 * Draws the samples on which dialogs and dragging are tried out: one settings form wrapped as a
 * modal in several sizes, the same form standing in the page, and a badge that can be dropped on a
 * lane. The name of the open dialog is the only state the modals share. A button sets it, and
 * every way of closing clears it. A drop travels separately, from the item of the badge through
 * the handler of the lane into the text shown there.
 */
import { PrimaryActionButton, SecondaryActionButton } from 'libs/components/action-buttons';
import { ControlRowFlexibleSpacer } from 'libs/components/control-row';
import type { CloseDescriptor } from 'libs/components/hoc/close-descriptor';
import { draggable } from 'libs/components/hoc/draggable';
import { type DropTargetHandlers, dropTarget } from 'libs/components/hoc/drop-target';
import { ModalType } from 'libs/components/hoc/modal-size';
import { withModal } from 'libs/components/hoc/with-modal';
import { ModalContentArea, ModalFooterBar, ModalTitleBar, ModalWrapper } from 'libs/components/modal-layout';
import { PopoverWithOptions } from 'libs/components/popover-with-options';
import { StandardButton } from 'libs/components/standard-buttons';
import { Text } from 'libs/components/text/text';
import { useState } from 'react';
import { Row } from '../parts';

export const title = 'Dialogs, drag and drop';

interface SettingsProps {
  onDone?: () => void;
  close?: CloseDescriptor;
}

/**
 * The close button, Cancel and Enable all call the same onDone, so the form reports only that it
 * is finished, not how. Whether the question is open is kept in here, so the copy in the page and
 * those in the dialogs ask independently.
 */
const Settings = ({ onDone }: SettingsProps) => {
  const [isAsking, setIsAsking] = useState(false);
  return (
    <ModalWrapper>
      <ModalTitleBar title="Schedule" headingId="schedule" iconId="vki-schedule" onCloseButtonClick={onDone} />
      <ModalContentArea>
        <Text>Recordings start by themselves at these times.</Text>
        <br />
        <input aria-label="Name" defaultValue="Night" />
        <br />
        <span style={{ position: 'relative' }}>
          <StandardButton text="Ask" onClick={() => setIsAsking(true)} />
          {isAsking && (
            <PopoverWithOptions
              id="ask"
              title="Really?"
              messages={['It cannot be undone.']}
              appearFrom="top left"
              onClose={() => setIsAsking(false)}
            />
          )}
        </span>
      </ModalContentArea>
      <ModalFooterBar>
        <ControlRowFlexibleSpacer />
        <SecondaryActionButton text="Cancel" onClick={onDone} />
        <PrimaryActionButton text="Enable" onClick={onDone} />
      </ModalFooterBar>
    </ModalWrapper>
  );
};

/**
 * The wrapped components are made once, outside rendering. Made inside Dialogs they would be new
 * component types on each render, and React would mount them afresh and lose their state. The keys
 * serve as button text, React key and value of the shown state, and floating.test.ts finds the
 * buttons by them, so a renamed key must be renamed there too. 'Too large' asks for 3000 by 2000,
 * and the test expects even that to stay inside the window.
 */
const kinds = {
  Centered: withModal(50, { type: ModalType.Centered, width: 520, height: 320 })(Settings),
  'Full screen': withModal(50, { type: ModalType.FullScreen, maxWidth: 700 })(Settings),
  Header: withModal(25, { type: ModalType.Header, width: 420, height: 200 })(Settings),
  Responsive: withModal(50, {
    type: ModalType.ResponsiveCentered,
    width: 400,
    height: 240,
    heightRestriction: 'min',
  })(Settings),
  'Too large': withModal(50, { type: ModalType.Centered, width: 3000, height: 2000 })(Settings),
};

const Badge = draggable()(({ item }: { item: unknown }) => <StandardButton text={String(item)} />);
/**
 * The ref and the handlers have to reach a real element, as the drop is noticed there. The cast
 * narrows the ref to the div it is set on.
 */
const Lane = dropTarget()(({ ref, children, ...handlers }: DropTargetHandlers & { name: string }) => (
  <div
    ref={ref as React.Ref<HTMLDivElement>}
    data-testid="lane"
    style={{ width: 200, height: 60, border: '1px solid' }}
    {...handlers}
  >
    {children}
  </div>
));

export default function Dialogs() {
  // Holds one name or undefined, so at most one dialog is shown at a time.
  const [shown, setShown] = useState<string>();
  // Replaced by mode and item on a drop: moving the badge here gives 'move ECG', which the drag
  // test reads from the lane.
  const [dropped, setDropped] = useState('Nothing yet');
  const close = () => setShown(undefined);
  return (
    <>
      <Row>
        {Object.entries(kinds).map(([name, Dialog]) => (
          <span key={name}>
            <StandardButton text={name} onClick={() => setShown(name)} />
            <Dialog
              show={shown === name}
              headingId="schedule"
              close={{ onClose: close }}
              isModal={() => true}
              useStrongSneezeguard={name === 'Centered'}
              onDone={close}
            />
          </span>
        ))}
      </Row>
      <div style={{ width: 460, height: 220, border: '1px solid', marginBottom: 12 }}>
        <Settings onDone={close} />
      </div>
      <Row>
        <Badge item="ECG" dragWidth={60} dragHeight={28} />
        <Lane
          name="lane"
          supportsDropForItem={({ item }) => item === 'ECG'}
          getDragStartedPrompt={() => <div>Drop it here</div>}
          getDragOverPrompt={({ mode }) => <div>Let go to {mode}</div>}
          dragDrop={(_, { item, mode }) => setDropped(`${mode} ${item}`)}
        >
          {dropped}
        </Lane>
      </Row>
    </>
  );
}
