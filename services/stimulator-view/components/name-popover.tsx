/** The small panels in which parts of a protocol get their names. */
import { PrimaryActionButton, SecondaryActionButton } from 'libs/components/action-buttons';
import { onEnter } from 'libs/components/on-enter';
import { Popover } from 'libs/components/popover/popover';
import { PopoverTrigger } from 'libs/components/popover/popover-trigger';
import { PopoverDialog } from 'libs/components/popover-dialog';
import { StandardButton } from 'libs/components/standard-buttons';
import { UILabel } from 'libs/components/text/label';
import { InputWithErrorTooltip } from 'libs/components/text-input/input-with-error-tool-tip';
import { kCommonTxtCancel, kCommonTxtName } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import { type ComponentProps, type ReactNode, useId, useState } from 'react';

export const kNamePlaceholder = localise('stimulator-view.name-popover.placeholder', 'Enter a unique name');

/**
 * Leaving out `content` frees that name for the function that draws the panel, whose type could
 * otherwise clash with a prop of the button.
 */
interface ButtonWithPopoverProps extends Omit<ComponentProps<typeof StandardButton>, 'content'> {
  header: string;
  /** Drawn anew at each opening. */
  content(close: () => void): ReactNode;
}

/**
 * The open state lives here, and the content gets a function that closes the panel from within.
 * The order of the button's props matters: aria-label stands before the spread, so a caller can
 * replace it, while onClick stands after it, so a caller's own handler would be overridden by the
 * toggle.
 */
export function ButtonWithPopover({ header, content, ...button }: ButtonWithPopoverProps) {
  const [open, setOpen] = useState(false);
  return (
    <Popover placement="top" control={{ controlled: true, open, onOpenChange: setOpen }}>
      <PopoverTrigger asChild>
        <StandardButton aria-label={button.text ?? button.title} {...button} onClick={() => setOpen(!open)} />
      </PopoverTrigger>
      <PopoverDialog intent="standard" title={header}>
        {content(() => setOpen(false))}
      </PopoverDialog>
    </Popover>
  );
}

interface NameProblem {
  /** Why the button cannot be pressed. */
  reason: string;
  /** Shown at the field as well; an empty field speaks for itself. */
  isShown: boolean;
}

interface NamePopoverBodyProps {
  initialName?: string;
  commitText: string;
  /**
   * Undefined means that the name is accepted. It runs at each render and once more before a
   * commit, so it must be quick and change nothing.
   */
  check(name: string): NameProblem | undefined;
  /** With the name as it was typed. */
  commit(name: string): void;
  /**
   * Called by Cancel alone. After a commit the panel stays open unless `commit` closes it.
   */
  close(): void;
}

export function NamePopoverBody({ initialName = '', commitText, check, commit, close }: NamePopoverBodyProps) {
  // The initial name is read at the first render only; a later change of the prop does not replace
  // what was typed.
  const [name, setName] = useState(initialName);
  const id = useId();
  // One result feeds both places: the button is disabled by any problem and gives its reason,
  // while the field shows the reason only if isShown is set.
  const problem = check(name);
  const tryCommit = () => {
    // Enter in the field comes here without passing the disabled button, so the name is checked
    // again before it is handed over.
    if (!check(name)) commit(name);
  };
  return (
    <>
      <PopoverGrid>
        <UILabel htmlFor={id}>{kCommonTxtName}</UILabel>
        <InputWithErrorTooltip
          id={id}
          autoFocus
          value={name}
          placeholder={kNamePlaceholder}
          errorMessageContent={problem?.isShown ? problem.reason : undefined}
          onChange={({ target }) => setName(target.value)}
          onKeyDown={onEnter(tryCommit)}
        />
      </PopoverGrid>
      <PopoverFooter>
        <SecondaryActionButton text={kCommonTxtCancel} onClick={close} />
        <PrimaryActionButton
          text={commitText}
          title={commitText}
          aria-label={commitText}
          disabled={problem !== undefined}
          disabledReason={problem?.reason}
          onClick={tryCommit}
        />
      </PopoverFooter>
    </>
  );
}

export const PopoverGrid = styled.div`
  display: grid;
  grid-template-columns: minmax(55px, auto) minmax(180px, 1fr);
  align-items: center;
  gap: 8px;
`;

export const PopoverFooter = styled.div`
  display: flex;
  justify-content: flex-end;
  gap: 8px;
  margin-top: 4px;
`;
