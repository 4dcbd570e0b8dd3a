/** Where the expression of a calculated column is put together. */
import { ContextMenu } from 'libs/components/context-menu/context-menu';
import { Spacer } from 'libs/components/forms/form-layout';
import { Glyph } from 'libs/components/glyph';
import { StandardButton } from 'libs/components/standard-buttons';
import { TextArea } from 'libs/components/text-area';
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { type ComponentProps, useEffect, useRef, useState } from 'react';
import { kDelimiters } from '../table/calculated-column-expression';
import { type TextBox, withPartialAutocomplete } from './partial-autocomplete';
import type { TableCalculatedColumnPropertiesImpl } from './table-calculated-column-properties-model';

/**
 * Each `text` is appended to the expression as it stands and is also the React key of its button,
 * so no two may be alike.
 */
const kOperators = [
  { title: 'Addition', icon: 'vki-math-add', text: '+' },
  { title: 'Subtraction', icon: 'vki-math-subtract', text: '-' },
  { title: 'Multiplication', icon: 'vki-math-multiply', text: '*' },
  { title: 'Division', icon: 'vki-math-divide', text: '/' },
  { title: 'Open parenthesis', icon: 'vki-math-bracket-open', text: '(' },
  { title: 'Closed parenthesis', icon: 'vki-math-bracket-close', text: ')' },
];

/**
 * Made once at module level so that the component type stays the same between renders. Made inside
 * the component below, it would be a new type each time, and React would mount a fresh box and
 * lose the focus.
 */
const CalculationInput = withPartialAutocomplete()((props: ComponentProps<typeof TextArea>) => (
  <TextArea {...props} spellCheck={false} aria-label={localise('table-function.expression', 'Expression')} />
));

/**
 * The operator buttons change the stored expression at once, whereas typed text reaches the column
 * only when it is committed. In between, `typed` holds it, so that the message on validity, which
 * is about the stored expression, can be hidden.
 */
export const TableFunctionProperties = observer(function TableFunctionProperties({
  model,
}: {
  model: TableCalculatedColumnPropertiesImpl | undefined;
}) {
  const tools = useRef<HTMLDivElement>(null);
  const box = useRef<TextBox>(null);
  // Whoever had a button or the menu add something goes on typing behind it.
  useEffect(() => {
    // Moves the focus only if it lies within the tools when the stored expression changes, so a
    // change that comes from elsewhere takes it from nobody. The document is taken from the
    // element itself, which also holds when the panel sits in another window.
    const { activeElement } = tools.current?.ownerDocument ?? {};
    if (activeElement && tools.current?.contains(activeElement)) box.current?.focus();
  }, [model?.activeColumn?.calculationExpression]);
  // Undefined means that no typed text is waiting to be committed.
  const [typed, setTyped] = useState<string>();
  // Stays below the hooks, which have to run on every render; that is why the dependency above
  // reads the model with `?.`.
  if (!model) return null;
  const { activeColumn: column, channelIdentifierSuggestions } = model;
  // With "A+B" stored, typing "A+" makes this false and hides the message; typing on to "A+B"
  // makes it true again without a commit.
  const isRead = typed === undefined || typed === column?.calculationExpression;
  const chooseRegion = localise('table-function.choose-region', 'Choose region');
  return (
    <Column>
      <Tools ref={tools}>
        <ContextMenu buttonMode appearFrom="top right" items={() => model.regionTypeMenu}>
          <StandardButton size="small" icon="vki-region" title={chooseRegion} aria-label={chooseRegion} />
        </ContextMenu>
        <Spacer />
        {kOperators.map(({ title, icon, text }) => (
          <StandardButton
            key={text}
            size="small"
            icon={icon}
            title={title}
            aria-label={title}
            onClick={() => column?.uaSetCalculationExpression(column.calculationExpression + text)}
          />
        ))}
      </Tools>
      {column && (
        <>
          <CalculationInput
            ref={box}
            value={column.calculationExpression}
            suggestions={channelIdentifierSuggestions}
            placeholder={localise('table-function.placeholder', 'Type the name of a column, or choose one above')}
            delimiters={[...kDelimiters]}
            onValueChange={setTyped}
            onValueCommit={text => {
              // If the typed text stayed after the commit, an operator added by a button would
              // make it differ from the stored expression, and the message would remain hidden.
              setTyped(undefined);
              model.change(column, () => column.uaSetCalculationExpression(text));
            }}
          />
          <Validity
            data-valid={column.calculationIsValid || undefined}
            // Nothing is wrong with a calculation that is still to be written, and nothing known of one that is being typed.
            style={{ visibility: isRead && column.calculationValidityMessage ? 'visible' : 'hidden' }}
          >
            <Glyph iconId={column.calculationIsValid ? 'vki vki-tick' : 'vki vki-cross'} />
            <span>{column.calculationValidityMessage}</span>
          </Validity>
        </>
      )}
    </Column>
  );
});

const Column = styled.div`
  display: flex;
  flex-direction: column;
  gap: 6px;
`;

const Tools = styled.div`
  display: flex;
  gap: 2px;
`;

/**
 * The minimum height and the use of `visibility` keep the line's place while its message is
 * hidden, so the layout doesn't jump as one types. The selector tests only whether `data-valid` is
 * present. React would write a false value out as an attribute too, which is why it is passed as
 * undefined instead.
 */
const Validity = styled.div`
  display: flex;
  gap: 6px;
  min-height: 17px;
  color: ${({ theme }) => theme.warning};
  font-size: 12px;
  line-height: 1.4;

  &[data-valid] {
    color: ${({ theme }) => theme.safeColor};
  }
  svg {
    margin-top: 2px;
  }
`;
