/**
 * Offers known values while the user types into a field. The text is the field's own until it is committed: by Enter, by
 * taking a value that was offered, by leaving the field, or by the field's removal.
 */
import styled from 'libs/varn-styled-components';
import { type ChangeEvent, type ComponentType, type KeyboardEvent, useEffect, useId, useRef, useState } from 'react';
import { getDisplayName } from './hoc/get-display-name';
import { withPopup } from './hoc/with-popup';
import { PopupContent } from './popup-content';
import { filterSuggestions, Suggestions } from './suggestions';

export interface AutocompleteProps {
  value: string;
  /** Every value that may be offered, in the order to offer them. */
  suggestions: readonly string[];
  /** Only of text that differs from `value`. */
  onValueCommit: (text: string) => void;
  onValueChange?: (text: string) => void;
  /** Then only Enter commits. */
  blurOverride?: boolean;
  placeholder?: string;
  autofocus?: boolean;
  onBlur?: (event: React.FocusEvent<HTMLInputElement>) => void;
}

interface InnerInputProps {
  value?: string | number | readonly string[];
  onChange?: (event: ChangeEvent<HTMLInputElement>) => void;
  placeholder?: string;
  autoFocus?: boolean;
}

export const withAutocomplete =
  () =>
  <P extends InnerInputProps>(
    Inner: ComponentType<P>,
  ): ComponentType<AutocompleteProps & Omit<P, keyof AutocompleteProps | 'onChange' | 'autoFocus'>> => {
    const WithAutocomplete = (props: AutocompleteProps) => {
      const { value, suggestions, onValueCommit, onValueChange, blurOverride, autofocus, ...rest } = props;
      const [text, setText] = useState(value);
      const [formerValue, setFormerValue] = useState(value);
      const [highlighted, setHighlighted] = useState(-1);
      const [isRequested, setIsRequested] = useState(false);
      const listId = useId();
      if (value !== formerValue) {
        setFormerValue(value);
        setText(value);
      }
      const offered = text ? filterSuggestions(text, suggestions) : [];
      const isShown = isRequested && offered.length > 0;

      const hide = () => {
        setIsRequested(false);
        setHighlighted(-1);
      };
      // An owner may remove the field while it hears of a commit, before the field is drawn again.
      const handedOver = useRef<string>(undefined);
      const commit = (committed: string) => {
        handedOver.current = committed;
        if (committed !== value) onValueCommit(committed);
        hide();
      };
      const accept = (suggestion: string) => {
        onValueChange?.(suggestion);
        setText(suggestion);
        hide();
        if (!blurOverride) commit(suggestion);
      };
      const tryHighlighted = (): boolean => {
        const suggestion = offered[highlighted];
        if (suggestion === undefined) return false;
        accept(suggestion);
        return true;
      };
      const leave = () => {
        if (tryHighlighted()) return;
        if (blurOverride) hide();
        else commit(text);
      };

      const removed = useRef(leave);
      removed.current = () => handedOver.current !== text && leave();
      useEffect(() => () => removed.current(), []);

      const press = (event: KeyboardEvent) => {
        const { key } = event;
        if (key === 'Escape') return;
        if (key === 'ArrowUp') {
          event.preventDefault();
          setHighlighted(highlighted <= 0 ? offered.length - 1 : Math.min(highlighted, offered.length) - 1);
        } else if (key === 'ArrowDown') {
          event.preventDefault();
          setHighlighted(offered.length ? (highlighted + 1) % offered.length : -1);
        } else if (key === 'Enter' || key === 'Tab') {
          if (tryHighlighted()) {
            event.preventDefault();
          } else if (key === 'Enter') {
            event.preventDefault();
            commit(text);
          }
          setIsRequested(false);
          return;
        }
        setIsRequested(true);
      };

      const release = (event: KeyboardEvent) => {
        if (event.key !== 'Escape' || !isShown) return;
        event.stopPropagation();
        event.preventDefault(); // only the list closes, not the dialog around the field
        hide(); // with its highlight, or leaving the field would still take what the user has turned down
      };

      return (
        <Box onKeyDown={press} onKeyUp={release} onBlur={leave}>
          <Inner
            {...(rest as unknown as P)}
            value={text}
            autoFocus={autofocus}
            role="combobox"
            aria-autocomplete="list"
            aria-expanded={isShown}
            aria-controls={isShown ? listId : undefined}
            aria-activedescendant={isShown && offered[highlighted] ? `${listId}-${highlighted}` : undefined}
            onChange={(event: ChangeEvent<HTMLInputElement>) => {
              handedOver.current = undefined;
              setText(event.target.value);
              onValueChange?.(event.target.value);
            }}
          />
          <SuggestionsPopup
            show={isShown}
            appearFrom="top left"
            popupId="autocomplete suggestions"
            headingId={listId}
            expectedWidth={120}
            expectedHeight={150}
            zIndex={100100}
            popupStyle="dropdown"
            passthroughMouseEvents
            id={listId}
            query={text}
            suggestions={offered}
            selectedIndex={highlighted}
            onSuggestionClicked={accept}
          />
        </Box>
      );
    };
    WithAutocomplete.displayName = `withAutocomplete(${getDisplayName(Inner)})`;
    return WithAutocomplete as unknown as ComponentType<
      AutocompleteProps & Omit<P, keyof AutocompleteProps | 'onChange' | 'autoFocus'>
    >;
  };

const SuggestionsPopup = withPopup()((props: React.ComponentProps<typeof Suggestions>) => (
  <Content>
    <Suggestions {...props} />
  </Content>
));

const Content = styled(PopupContent)`
  min-width: 120px;
`;

const Box = styled.div`
  position: relative;
  display: flex;
  flex: 1;
  flex-direction: row;
  min-width: 0;
`;
