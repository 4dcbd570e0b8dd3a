/**
 * Offers known values while the user types into a field. The text is the field's own until it is committed: by Enter, by
 * taking a value that was offered, by leaving the field, or by the field's removal.
 */
import styled from 'libs/varn-styled-components';
import { type ChangeEvent, type ComponentType, useEffect, useId, useLayoutEffect, useRef } from 'react';
import { getDisplayName } from './hoc/get-display-name';
import { withPopup } from './hoc/with-popup';
import { PopupContent } from './popup-content';
import { filterSuggestions, Suggestions } from './suggestions';
import { readField, useTypedText } from './typed-text';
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
      const typed = useTypedText({ ownersText: value, handOver: onValueCommit, commitOnUnmount: false });
      const { text } = typed;
      // Also what is being typed: these fields may come to stand for another thing.
      useLayoutEffect(typed.drop, [value]);
      const { highlighted, isRequested, hide, press, release } = useSuggestionKeys();
      const listId = useId();
      const offered = text ? filterSuggestions(text, suggestions) : [];
      const isShown = isRequested && offered.length > 0;

      const commit = () => {
        typed.handOver();
        hide();
      };
      const accept = (suggestion: string) => {
        onValueChange?.(suggestion);
        typed.type(suggestion);
        hide();
        if (!blurOverride) typed.handOver();
      };
      const takeHighlighted = (): boolean => {
        const suggestion = offered[highlighted];
        if (suggestion === undefined) return false;
        accept(suggestion);
        return true;
      };
      const leave = () => {
        if (takeHighlighted()) return;
        hide();
        if (!blurOverride) typed.leave();
      };

      const removed = useRef(leave);
      // An owner may remove the field while it hears of a commit, before the field is drawn again.
      removed.current = () => typed.state !== 'handed over' && leave();
      useEffect(() => () => removed.current(), []);

      return (
        <Box
          onKeyDown={event => {
            press(event, { count: offered.length, takeHighlighted, commit });
            if (event.key === 'Enter' && typed.state === 'typed') event.stopPropagation(); // the next one commits
          }}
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
            onChange={({ target }: ChangeEvent<HTMLInputElement>) => {
              const typedText = readField(target);
              typed.type(typedText);
              onValueChange?.(typedText);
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
