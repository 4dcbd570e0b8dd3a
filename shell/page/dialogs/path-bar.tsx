/*
 * Draws the row that shows where a file dialog stands and leads elsewhere: upwards, to a crumb, to
 * a typed path or to a new folder. The parent owns the choice between crumbs and text field
 * through `typed`; a click beside the crumbs asks for the field, and a blur, Escape or an accepted
 * path ends it with `undefined`. While open, the field keeps its own text, has the model complete
 * it after each change and shows the answers in a floating list. Checking paths and going to them
 * is left to the model.
 */
import { autoUpdate, offset, size, useFloating } from '@floating-ui/react';
import { observer } from 'mobx-react-lite';
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { Icon } from 'shell/page/icons';
import { styled } from 'styled-components';
import { Field, IconButton, Trouble } from './controls';
import type { FileDialogModel } from './file-dialog-model';

interface PathBarProps {
  model: FileDialogModel;
  /**
   * `undefined` shows the crumbs; a string opens the field and is its first text.
   */
  typed: string | undefined;
  onType(text: string | undefined): void;
  onNewFolder(): void;
}

/** The shown folder as crumbs to click, or as a text field. */
export const PathBar = observer(function PathBar({ model, typed, onType, onNewFolder }: PathBarProps) {
  return (
    <Row>
      <IconButton
        type="button"
        tabIndex={-1}
        aria-label="To the folder above"
        title="To the folder above (Alt+Up)"
        onClick={() => void model.goUp()}
      >
        <Icon name="up" />
      </IconButton>
      {typed === undefined ? (
        <Crumbs model={model} onType={onType} />
      ) : (
        <PathField key="path" model={model} start={typed} onEnd={() => onType(undefined)} />
      )}
      <IconButton
        type="button"
        tabIndex={-1}
        aria-label="New folder"
        title="New folder (Ctrl+Shift+N)"
        onClick={onNewFolder}
      >
        <Icon name="folderPlus" />
      </IconButton>
    </Row>
  );
});

/**
 * One stop of the Tab key, the last crumb; the arrow keys lead from there to the others.
 */
const Crumbs = observer(function Crumbs({ model, onType }: { model: FileDialogModel; onType(text: string): void }) {
  const row = useRef<HTMLElement>(null);
  const { crumbs, folder = '' } = model;
  // Before the browser paints, so that a new folder's crumbs are not first seen at the old scroll
  // position.
  useLayoutEffect(() => {
    row.current?.scrollTo({ left: row.current.scrollWidth }); // of a long path the end matters
  }, [folder]);
  const onKeyDown = (event: React.KeyboardEvent) => {
    const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key];
    // With Alt held the arrows are left to whoever listens further out.
    if (step === undefined || event.altKey) return;
    event.preventDefault();
    const buttons = [...(row.current?.querySelectorAll('button') ?? [])];
    // Past either end the index finds no button and the focus stays: from the first crumb, 0 - 1
    // gives -1, which an array answers with `undefined`.
    buttons[buttons.indexOf(document.activeElement as HTMLButtonElement) + step]?.focus();
  };
  return (
    <CrumbRow
      ref={row}
      aria-label="Path"
      title="Type a path (Ctrl+L)"
      onKeyDown={onKeyDown}
      onClick={event => event.target === event.currentTarget && onType(folder)}
    >
      {crumbs.map((crumb, index) => {
        const isLast = index === crumbs.length - 1;
        // A click also hands over the name of the next crumb, the folder one came through: in a >
        // b > c, a click on b passes "c". The last crumb has none to pass.
        return (
          <Step key={crumb.path}>
            {index > 0 && <Icon name="chevronRight" size={12} />}
            <Crumb
              type="button"
              title={crumb.path}
              aria-current={isLast || undefined}
              tabIndex={isLast ? 0 : -1}
              onClick={() => void model.goTo(crumb.path, crumbs[index + 1]?.name)}
            >
              {crumb.name}
            </Crumb>
          </Step>
        );
      })}
    </CrumbRow>
  );
});

function PathField({ model, start, onEnd }: { model: FileDialogModel; start: string; onEnd(): void }) {
  // `start` counts once, as the first text. What is typed later stays here and is not reported
  // through `onType`.
  const [text, setText] = useState(start);
  const [offers, setOffers] = useState<string[]>([]);
  // An index into `offers`; -1 while none is chosen.
  const [chosen, choose] = useState(-1);
  const [trouble, setTrouble] = useState<string>();
  const field = useRef<HTMLInputElement>(null);
  const { refs, floatingStyles } = useFloating({
    open: offers.length > 0,
    strategy: 'fixed',
    placement: 'bottom-start',
    middleware: [
      offset(2),
      size({
        padding: 8,
        // As wide as the field, and 220 pixels high at most: with 150 available it gets 150 and
        // scrolls.
        apply: ({ availableHeight, rects, elements }) => {
          elements.floating.style.width = `${rects.reference.width}px`;
          elements.floating.style.maxHeight = `${Math.min(availableHeight, 220)}px`;
        },
      }),
    ],
    whileElementsMounted: autoUpdate,
  });

  useEffect(() => {
    // What was typed to open the field stays; a whole path is there to be replaced.
    if (start === model.folder) field.current?.select();
  }, [start, model]);

  // Answers may arrive out of order. The cleanup runs before the next text is asked for and when
  // the field goes, so a late answer to an older text is dropped.
  useEffect(() => {
    let isLatest = true;
    void model.complete(text).then(found => {
      // While the text is still the shown folder, as after opening, the list stays shut. Otherwise
      // the text itself is left out, since choosing it would change nothing.
      if (isLatest) setOffers(text === start && text === model.folder ? [] : found.filter(path => path !== text));
    });
    return () => {
      isLatest = false;
    };
  }, [text, start, model]);

  // Typing, Tab and a press on an offer all come through here, because the choice and the trouble
  // belong to the old text. The old offers stay until the model has answered for the new one.
  const changeText = (changed: string) => {
    setText(changed);
    choose(-1);
    setTrouble(undefined);
  };

  // The model answers with a reason when it refuses the path. The field then stays open with the
  // reason in place of the offers; without one it closes.
  const accept = async (path: string) => {
    const refusal = await model.acceptPath(path);
    if (refusal) {
      setTrouble(refusal);
      setOffers([]);
    } else onEnd();
  };

  const onKeyDown = (event: React.KeyboardEvent) => {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    // Adding the length keeps the sum from going below zero when stepping up from the first. Of
    // three offers, Down goes from -1 to 0 and from 2 to (2 + 1 + 3) % 3 = 0, and Up from 0 to 2.
    if (step !== undefined && !event.altKey && offers.length > 0)
      choose((chosen + step + offers.length) % offers.length);
    else if (event.key === 'Tab' && !event.shiftKey && offers.length > 0)
      changeText(offers[Math.max(chosen, 0)] ?? text);
    else if (event.key === 'Enter') void accept(offers[chosen] ?? text);
    else if (event.key === 'Escape') onEnd();
    else return;
    // Marks the key as used. `Modal` does nothing more with such a key, so Escape in a field
    // within it ends the field and leaves the dialog open.
    event.preventDefault();
  };

  return (
    <FieldBox ref={refs.setReference}>
      <Field
        ref={field}
        autoFocus
        role="combobox"
        aria-label="Path"
        aria-expanded={offers.length > 0}
        aria-controls="shell-path-offers"
        aria-activedescendant={chosen >= 0 ? `shell-path-${chosen}` : undefined}
        aria-invalid={trouble !== undefined}
        spellCheck={false}
        autoComplete="off"
        value={text}
        onChange={event => changeText(event.target.value)}
        onKeyDown={onKeyDown}
        onBlur={onEnd}
      />
      {trouble && <Trouble>{trouble}</Trouble>}
      {offers.length > 0 && (
        <Offers ref={refs.setFloating} id="shell-path-offers" role="listbox" style={floatingStyles}>
          {offers.map((offer, index) => (
            <Offer
              key={offer}
              id={`shell-path-${index}`}
              role="option"
              tabIndex={-1}
              aria-selected={index === chosen}
              ref={element => {
                // The function is a new one at each render, so React calls it again whenever the
                // choice changes. `nearest` scrolls no further than needed to show the offer.
                if (index === chosen) element?.scrollIntoView({ block: 'nearest' });
              }}
              onMouseDown={event => {
                event.preventDefault(); // the field keeps the focus
                // A press fills the field as Tab does; accepting takes Enter.
                changeText(offer);
              }}
            >
              {offer}
            </Offer>
          ))}
        </Offers>
      )}
    </FieldBox>
  );
}

/**
 * Aligned at the top, so that the buttons stay level with the field when a trouble below it makes
 * the row higher.
 */
const Row = styled.div`
  flex: none;
  display: flex;
  align-items: flex-start;
  gap: 6px;
  padding: 8px;
  border-bottom: 1px solid var(--chromeBorderColor);
`;

/**
 * Scrolls without showing a scrollbar, as the row has no height to spare for one.
 */
const CrumbRow = styled.nav`
  flex: 1;
  min-width: 0;
  display: flex;
  align-items: center;
  height: 24px;
  overflow: auto hidden;
  scrollbar-width: none;
  cursor: text;
`;

/**
 * Steps do not shrink: a long path overflows the row, which can then scroll.
 */
const Step = styled.span`
  flex: none;
  display: flex;
  align-items: center;
  color: var(--textColor-1);
`;

const Crumb = styled.button`
  max-width: 240px;
  height: 22px;
  margin: 0;
  padding: 0 5px;
  overflow: hidden;
  border: 0;
  border-radius: 3px;
  background: none;
  color: var(--textColor-2);
  font: inherit;
  font-size: 12px;
  line-height: 20px;
  white-space: nowrap;
  text-overflow: ellipsis;
  cursor: default;
  outline: 0;
  &:hover {
    background: var(--subtleItemHighlightColor);
  }
  &[aria-current] {
    color: var(--textColor-4);
    font-weight: 500;
  }
  &:focus-visible {
    box-shadow: inset 0 0 0 1px var(--focusColor);
  }
`;

const FieldBox = styled.div`
  flex: 1;
  min-width: 0;
  ${Field} {
    display: block;
    width: 100%;
  }
  ${Trouble} {
    margin-top: 4px;
  }
`;

/**
 * Its width, greatest height and position come from the inline styles set by `useFloating`.
 */
const Offers = styled.div`
  z-index: 1;
  padding: 4px;
  overflow: hidden auto;
  scrollbar-width: thin;
  scrollbar-color: var(--scrollbarThumb) transparent;
  border: 1px solid var(--chromeBorderColor);
  border-radius: var(--popupBorderRadius);
  background: var(--popupBackground);
  box-shadow: var(--popup-shadow);
`;

const Offer = styled.div`
  height: 24px;
  padding: 0 6px;
  overflow: hidden;
  border-radius: 3px;
  font-size: 12px;
  line-height: 24px;
  white-space: nowrap;
  text-overflow: ellipsis;
  /* Of a long path the end tells one offer from the next. */
  direction: rtl;
  text-align: left;
  unicode-bidi: plaintext;
  &:hover {
    background: var(--searchSuggestionHover);
  }
  &[aria-selected='true'] {
    background: var(--itemHighlightColor);
    color: var(--textColor-4);
  }
`;
