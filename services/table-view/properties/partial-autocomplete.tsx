/**
 * Offers completions for the part of a text that the caret is in: what stands between the last delimiter and the caret. The
 * text is the field's own until it is committed, by Enter, by a completion that is clicked, or by leaving the field,
 * also when that is removed.
 */
import { getDisplayName } from 'libs/components/hoc/get-display-name';
import { withPopup } from 'libs/components/hoc/with-popup';
import { PopupContent } from 'libs/components/popup-content';
import { filterSuggestions, Suggestions } from 'libs/components/suggestions';
import { useTypedText } from 'libs/components/typed-text';
import { useSuggestionKeys } from 'libs/components/use-suggestion-keys';
import styled from 'libs/varn-styled-components';
import {
  type ChangeEvent,
  type ComponentProps,
  type ComponentType,
  type FocusEvent,
  type Ref,
  useImperativeHandle,
  useLayoutEffect,
  useReducer,
  useRef,
} from 'react';

interface PartialAutocompleteProps {
  ref?: Ref<TextBox>;
  value: string;
  suggestions: readonly string[];
  onValueCommit: (text: string) => void;
  /** Also when the user gives up what was typed. */
  onValueChange?: (text: string) => void;
  /** Single characters; a blank when absent. */
  delimiters?: readonly string[];
  placeholder?: string;
  autofocus?: boolean;
  onBlur?: (event: FocusEvent) => void;
}

export type TextBox = Pick<HTMLTextAreaElement, 'selectionStart' | 'selectionEnd' | 'setSelectionRange' | 'focus'>;

interface InnerProps {
  ref?: Ref<never>;
  value?: string | number | readonly string[];
  placeholder?: string;
  autoFocus?: boolean;
  onChange?: (event: ChangeEvent<never>) => void;
}

const kBlank = [' '];

/**
 * After the last delimiter before the caret; those between back-quotes belong to a name. A blank may belong to one too, as in
 * "ECG rate": as many words count as a suggestion has.
 */
function findTokenStart(text: string, caret: number, delimiters: readonly string[], suggestions: readonly string[]) {
  let starts = [0];
  let isInName = false;
  for (let i = 0; i < caret; i++) {
    const character = text.charAt(i);
    if (character === '`' && text.charAt(i - 1) !== '\\') isInName = !isInName;
    else if (!isInName && delimiters.includes(character)) starts = character === ' ' ? [...starts, i + 1] : [i + 1];
  }
  const isOffered = (start: number) => {
    const query = text.slice(start, caret);
    return query.trimStart() === query && filterSuggestions(query, suggestions).length > 0;
  };
  const last = starts.pop() ?? 0;
  return starts.find(isOffered) ?? last;
}

export const withPartialAutocomplete =
  () =>
  <P extends InnerProps>(Inner: ComponentType<P>): ComponentType<PartialAutocompleteProps> => {
    const WithPartialAutocomplete = (props: PartialAutocompleteProps) => {
      const { value, suggestions, onValueCommit, onValueChange, delimiters = kBlank, placeholder, autofocus } = props;
      const box = useRef<TextBox>(null);
      useImperativeHandle<TextBox | null, TextBox | null>(props.ref, () => box.current);
      const typed = useTypedText({ ownersText: value, handOver: onValueCommit });
      const { text } = typed;
      useLayoutEffect(() => onValueChange?.(text), [text]);
      useLayoutEffect(typed.drop, [value]); // an operator that is added by its button takes the place of what was being typed
      const { highlighted, isRequested, hide, press, release } = useSuggestionKeys();
      const [, redraw] = useReducer((count: number) => count + 1, 0);
      const commit = (handOver: () => void) => {
        handOver();
        hide();
      };

      const { selectionStart: start = 0, selectionEnd: end = 0 } = box.current ?? {};
      const hasCaret = start > 0 && end > 0;
      const tokenStart = findTokenStart(text, start, delimiters, suggestions);
      const query = box.current ? (hasCaret && start === end ? text.slice(tokenStart, start) : '') : text;
      const candidates = query ? filterSuggestions(query, suggestions) : suggestions;
      const isShown = isRequested && suggestions.length > 0;

      // The user goes on after the completion, wherever in the text that is.
      const completed = useRef<{ text: string; caret: number }>(undefined);
      useLayoutEffect(() => {
        if (completed.current?.text !== text) return;
        const { caret } = completed.current;
        completed.current = undefined;
        box.current?.setSelectionRange(caret, caret);
      });
      const complete = (suggestion: string): string => {
        const before = hasCaret ? text.slice(0, tokenStart) + suggestion : suggestion;
        completed.current = { text: before + text.slice(hasCaret ? start : 0), caret: before.length };
        return completed.current.text;
      };

      const takeHighlighted = (): boolean => {
        const candidate = candidates[highlighted];
        if (candidate === undefined) return false;
        typed.type(complete(candidate));
        hide();
        return true;
      };

      return (
        <Box
          onKeyDown={event =>
            press(event, { count: candidates.length, takeHighlighted, commit: () => commit(typed.handOver) })
          }
          onKeyUp={event => release(event, isShown)}
          // What is offered goes with the caret.
          onSelect={() => isShown && redraw()}
          onBlur={event => {
            props.onBlur?.(event);
            commit(typed.leave);
          }}
        >
          <Inner
            {...({ ref: box, placeholder, autoFocus: autofocus } as unknown as P)}
            value={text}
            onChange={({ target }: ChangeEvent<HTMLTextAreaElement>) => {
              typed.type(target.value);
            }}
          />
          <SuggestionsPopup
            show={isShown && query !== '' && candidates.length > 0}
            appearFrom="top left"
            popupId="autocomplete suggestions"
            expectedWidth={120}
            expectedHeight={150}
            zIndex={100100}
            popupStyle="dropdown"
            passthroughMouseEvents
            query={query}
            suggestions={suggestions}
            selectedIndex={highlighted}
            onSuggestionClicked={suggestion => {
              typed.type(complete(suggestion));
              typed.handOver();
              hide();
            }}
          />
        </Box>
      );
    };
    WithPartialAutocomplete.displayName = `withPartialAutocomplete(${getDisplayName(Inner)})`;
    return WithPartialAutocomplete;
  };

const SuggestionsPopup = withPopup()((props: ComponentProps<typeof Suggestions>) => (
  <PopupContent>
    <Suggestions {...props} />
  </PopupContent>
));

const Box = styled.div`
  position: relative;
`;
