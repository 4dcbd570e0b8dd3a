/*
 * Lists the model's places as buttons that send the model to their path, and marks the one that is
 * the shown folder. The model holds all the state: going elsewhere changes its folder, and the
 * mark and the Tab stop follow from that at the next render. Arrow keys move only the focus; the
 * folder changes when a button is clicked.
 */
import { observer } from 'mobx-react-lite';
import { Icon } from 'shell/page/icons';
import { styled } from 'styled-components';
import type { FileDialogModel } from './file-dialog-model';

/** The folders and drives at the side; one stop of the Tab key. */
export const Places = observer(function Places({ model }: { model: FileDialogModel }) {
  const { places } = model;
  // -1 when the shown folder is none of the places. No button is marked then, but `Math.max(here,
  // 0)` makes the first one the Tab stop, so that the keyboard can still get in.
  const here = places.findIndex(place => place.path === model.folder);
  const onKeyDown = (event: React.KeyboardEvent<HTMLElement>) => {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (step === undefined || event.altKey) return;
    event.preventDefault();
    const buttons = [...event.currentTarget.querySelectorAll('button')];
    // No wrapping: beyond the first or last button the index finds nothing and the focus stays.
    buttons[buttons.indexOf(document.activeElement as HTMLButtonElement) + step]?.focus();
  };
  return (
    <Column aria-label="Places" onKeyDown={onKeyDown}>
      {places.map((place, index) => (
        <PlaceButton
          key={`${place.kind} ${place.path}`}
          type="button"
          title={place.path}
          aria-current={index === here || undefined}
          tabIndex={index === Math.max(here, 0) ? 0 : -1}
          onClick={() => void model.goTo(place.path)}
        >
          <Icon name={place.kind} />
          <span>{place.name}</span>
        </PlaceButton>
      ))}
    </Column>
  );
});

/**
 * In a container of at most 560 pixels the column shrinks to the icons; the buttons hide their
 * names at the same width, so change both together.
 */
const Column = styled.nav`
  flex: none;
  width: 168px;
  padding: 6px;
  overflow: hidden auto;
  scrollbar-width: thin;
  scrollbar-color: var(--scrollbarThumb) transparent;
  border-right: 1px solid var(--chromeBorderColor);
  background: var(--chromeColor);
  @container (max-width: 560px) {
    width: 40px;
  }
`;

const PlaceButton = styled.button`
  display: flex;
  align-items: center;
  gap: 8px;
  width: 100%;
  height: 26px;
  margin: 0;
  padding: 0 6px;
  border: 0;
  border-radius: 3px;
  background: none;
  color: var(--lightTextColor);
  font: inherit;
  text-align: left;
  outline: 0;
  span {
    overflow: hidden;
    white-space: nowrap;
    text-overflow: ellipsis;
    line-height: 20px;
  }
  &:hover {
    background: var(--subtleItemHighlightColor);
  }
  &[aria-current] {
    background: var(--listHighlightColor);
    color: var(--textColor-4);
  }
  &:focus-visible {
    box-shadow: 0 0 0 1px var(--focusColor);
  }
  @container (max-width: 560px) {
    span {
      display: none;
    }
  }
`;
