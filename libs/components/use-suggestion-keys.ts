import { type KeyboardEvent, useState } from 'react';

interface Field {
  /** How many suggestions stand in the list. */
  count: number;
  /** Answers whether one was highlighted. */
  takeHighlighted(): boolean;
  /** The text as the user has typed it. */
  commit(): void;
}

/** What the keys do in a field that offers suggestions: they ask for the list, walk through it, take one, or close it. */
export function useSuggestionKeys() {
  const [highlighted, setHighlighted] = useState(-1);
  const [isRequested, setIsRequested] = useState(false);

  const hide = () => {
    setIsRequested(false);
    setHighlighted(-1);
  };

  const press = (event: KeyboardEvent, { count, takeHighlighted, commit }: Field) => {
    const { key } = event;
    if (key === 'Escape') {
      if (isRequested && count > 0) event.preventDefault(); // it closes the list as it comes up
      return;
    }
    if (key === 'ArrowUp') {
      event.preventDefault();
      setHighlighted(highlighted <= 0 ? count - 1 : Math.min(highlighted, count) - 1);
    } else if (key === 'ArrowDown') {
      event.preventDefault();
      setHighlighted(count > 0 ? (highlighted + 1) % count : -1);
    } else if (key === 'Enter' || key === 'Tab') {
      if (takeHighlighted()) {
        event.preventDefault();
      } else if (key === 'Enter') {
        event.preventDefault();
        commit();
      }
      setIsRequested(false);
      return;
    }
    setIsRequested(true);
  };

  const release = (event: KeyboardEvent, isShown: boolean) => {
    if (event.key !== 'Escape' || !isShown) return;
    event.stopPropagation();
    event.preventDefault(); // only the list closes, not the dialog around the field
    hide(); // with its highlight, or leaving the field would still take what the user has turned down
  };

  return { highlighted, isRequested, hide, press, release };
}
