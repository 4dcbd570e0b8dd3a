/*
 * Shows a message in a modal with a row of buttons and answers with an index, not a label. The
 * browser's focus is the only record of which button is current: it starts on the default button,
 * and the arrow keys move it along the row.
 */
import { useId, useLayoutEffect, useRef } from 'react';
import { Icon } from 'shell/page/icons';
import type { MessageBox } from 'shell/page/shell';
import { styled } from 'styled-components';
import { Button } from './controls';
import { Buttons, Modal } from './modal';

const inks = { info: 'var(--accentHigh-ink)', warning: 'var(--warning-ink)', error: 'var(--danger-ink)' };

/** Answers the index of the pressed button; Escape and the close button answer `cancelId`. */
export function MessageBoxDialog({ box, onAnswer }: { box: MessageBox; onAnswer(index: number): void }) {
  // Without ids both fall on the first button: in the question about replacing a file, Cancel has
  // the focus and Escape answers 0.
  const { type, title, message, detail, buttons, defaultId = 0, cancelId = 0 } = box;
  const textId = useId();
  const row = useRef<HTMLDivElement>(null);
  // Runs before the browser paints, so the box first appears with its focus set. The position
  // among the row's children has to equal the button's index, so nothing else may be put into the
  // row.
  useLayoutEffect(() => {
    (row.current?.children[defaultId] as HTMLElement | undefined)?.focus();
  }, [defaultId]);

  const onKeyDown = (event: React.KeyboardEvent) => {
    const step = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 }[event.key];
    const all = [...(row.current?.children ?? [])] as HTMLElement[];
    if (step === undefined || all.length === 0) return;
    event.preventDefault();
    const at = all.indexOf(document.activeElement as HTMLElement);
    // Adding the length keeps the remainder from being negative: with three buttons, left from the
    // first gives (0 - 1 + 3) % 3 = 2, the last.
    all[(at + step + all.length) % all.length]?.focus();
  };

  return (
    <Modal
      name="message"
      title={title}
      width={460}
      describedBy={textId}
      onCancel={() => onAnswer(cancelId)}
      onKeyDown={onKeyDown}
    >
      <Content>
        <span style={{ color: inks[type] }}>
          <Icon name={type} size={26} />
        </span>
        <div id={textId}>
          <Message>{message}</Message>
          {detail && <Detail>{detail}</Detail>}
        </div>
      </Content>
      <Buttons ref={row} style={{ flexWrap: 'wrap' }}>
        {buttons.map((button, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes, and two buttons may read the same
          <Button key={index} type="button" $primary={index === defaultId} onClick={() => onAnswer(index)}>
            {button}
          </Button>
        ))}
      </Buttons>
    </Modal>
  );
}

/**
 * The line breaks in the message are kept, and its text can be selected for copying.
 */
const Content = styled.div`
  flex: 1;
  min-height: 0;
  display: flex;
  gap: 12px;
  padding: 16px;
  overflow: auto;
  scrollbar-width: thin;
  scrollbar-color: var(--scrollbarThumb) transparent;
  line-height: 1.45;
  white-space: pre-wrap;
  overflow-wrap: anywhere;
  user-select: text;
  cursor: auto;
`;

const Message = styled.div`
  padding-top: 4px;
  color: var(--textColor-4);
`;

const Detail = styled.div`
  margin-top: 8px;
  color: var(--textColor-2);
`;
