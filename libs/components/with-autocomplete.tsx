/**
 * Offers known values while the user types into a field. The text is the field's own until it is committed: by Enter, by
 * taking a value that was offered, by leaving the field, or by the field's removal.
 */
import styled from 'libs/varn-styled-components';
import { type ChangeEvent, type ComponentType, useEffect, useId, useRef, useState } from 'react';
import { getDisplayName } from './hoc/get-display-name';
import { withPopup } from './hoc/with-popup';
import { PopupContent } from './popup-content';
import { filterSuggestions, Suggestions } from './suggestions';
import { useSuggestionKeys } from './use-suggestion-keys';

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
      const { highlighted, isRequested, hide, press, release } = useSuggestionKeys();
      const listId = useId();
      if (value !== formerValue) {
        setFormerValue(value);
        setText(value);
      }
      const offered = text ? filterSuggestions(text, suggestions) : [];
      const isShown = isRequested && offered.length > 0;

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
      const takeHighlighted = (): boolean => {
        const suggestion = offered[highlighted];
        if (suggestion === undefined) return false;
        accept(suggestion);
        return true;
      };
      const leave = () => {
        if (takeHighlighted()) return;
        if (blurOverride) hide();
        else commit(text);
      };

      const removed = useRef(leave);
      removed.current = () => handedOver.current !== text && leave();
      useEffect(() => () => removed.current(), []);

      return (
        <Box
          onKeyDown={event => press(event, { count: offered.length, takeHighlighted, commit: () => commit(text) })}
          onKeyUp={event => release(event, isShown)}
          onBlur={leave}
        >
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
