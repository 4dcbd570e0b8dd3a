/** The lists in which sampling rates are chosen. */
import { withPopup } from 'libs/components/hoc/with-popup';
import { samplesPerSecDisplayValue } from 'libs/components/sampling-rate';
import { Text } from 'libs/components/text/text';
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { ComponentType, ReactNode } from 'react';
import { getSortedGroupRates } from './rates';

export const kSelectRatesButtonId = 'select-rates-button';
const kPopupId = 'select-rate-popup';

/**
 * What a single row needs; callers with more to show extend it and pass additions as title and
 * children.
 */
export interface RateRowProps {
  value: number;
  isSelected: boolean;
  /**
   * Affects only how the row looks and is announced. Clicks and Enter still call onItemSelected,
   * so the receiver has to turn down disabled rates.
   */
  isDisabled?: boolean;
  onItemSelected(rate: number): void;
  /** The hover text; else the rate. */
  title?: string | undefined;
  /** Before the rate. */
  children?: ReactNode;
}

export const RateRow = observer(function RateRow(props: RateRowProps) {
  const { value, isSelected, isDisabled, onItemSelected, title, children } = props;
  // The visible text, the accessible label and the fallback hover text are all this one string, so
  // a warning title never hides the rate from screen readers.
  const text = samplesPerSecDisplayValue(value);
  return (
    <Rate
      role="radio"
      tabIndex={0}
      aria-checked={isSelected}
      aria-disabled={isDisabled}
      aria-label={text}
      title={title ?? text}
      onClick={() => onItemSelected(value)}
      onKeyDown={({ key }) => key === 'Enter' && onItemSelected(value)}
    >
      {children}
      {text}
    </Rate>
  );
});

/** A column for each group of rates. */
export const getRateLists = (
  rates: readonly number[],
  makeRow: (rate: number) => ReactNode,
  Layout: ComponentType<{ numberOfColumns: number; children: ReactNode }> = RateColumns,
): ReactNode => {
  // Each group becomes one column, keyed by its title, so titles must differ within a list. The
  // rows come straight from makeRow, which therefore has to set their keys.
  const groups = getSortedGroupRates(rates);
  return (
    <Layout numberOfColumns={groups.length}>
      {groups.map(({ title, values }) => (
        <Column key={title}>
          <Text relativeSize={-1} intent="dim" spaceAfter={4} leftIndent={8}>
            {title}
          </Text>
          {values.map(makeRow)}
        </Column>
      ))}
    </Layout>
  );
};

/**
 * The column count is known only at render, hence the inline style: three groups give repeat(3,
 * minmax(88px, 1fr)). It can stand below getRateLists, since a default parameter is evaluated at
 * the call and not at the definition.
 */
const RateColumns = ({ numberOfColumns, children }: { numberOfColumns: number; children: ReactNode }) => (
  <Columns style={{ gridTemplateColumns: `repeat(${numberOfColumns}, minmax(88px, 1fr))` }}>{children}</Columns>
);

interface RatesDropdownListProps {
  show: boolean;
  onClose(): void;
  children: ReactNode;
}

export const RatesDropdownList = ({ show, onClose, children }: RatesDropdownListProps) => (
  <RatesPopup
    show={show}
    close={{ onClose }}
    popupId={kPopupId}
    headingId={kPopupId}
    appearFrom="top"
    popupStyle="dropdown"
    shadowOffsetY={10}
    expectedWidth={300}
  >
    {children}
  </RatesPopup>
);

/**
 * The radio group wraps all the children, so rows from every column, and a button with the radio
 * role, belong to one choice.
 */
const RatesPopup = withPopup()(({ children }: { children?: ReactNode }) => (
  <List role="radiogroup" aria-label={localise('rate-list.RatesDropdownList.label', 'Select sampling rate:')}>
    {children}
  </List>
));

export const ListHeading = ({ children }: { children: ReactNode }) => (
  <Text intent="muted" weight="medium" spaceAfter={10}>
    {children}
  </Text>
);

const List = styled.div`
  padding: 12px;
`;

/**
 * Sets no columns itself; RateColumns supplies them.
 */
const Columns = styled.div`
  display: grid;
  gap: 8px;
`;

const Column = styled.div`
  display: flex;
  flex-direction: column;
`;

/**
 * The ARIA attributes drive the styling, so changing them in RateRow changes the look too. The
 * order of the rules matters, as their specificity is equal: a checked row keeps its highlight
 * under the pointer, and a row both checked and disabled keeps the highlight and bold text but
 * takes the disabled colour and cursor. The outline removed on focus returns for focus-visible,
 * which must stay last.
 */
const Rate = styled.div`
  display: flex;
  align-items: center;
  gap: 6px;
  height: 24px;
  padding: 0 8px;
  border-radius: 3px;
  color: ${({ theme }) => theme.textColor(3)};
  font-size: 12px;
  font-variant-numeric: tabular-nums;
  white-space: nowrap;
  cursor: pointer;

  &:hover {
    background: ${({ theme }) => theme.subtleItemHighlightColor};
  }
  &[aria-checked='true'] {
    background: ${({ theme }) => theme.listHighlightColor};
    color: ${({ theme }) => theme.textColor(4)};
    font-weight: 600;
  }
  &[aria-disabled='true'] {
    color: ${({ theme }) => theme.disabledButtonTextColor};
    cursor: default;
  }
  &:focus {
    outline: none;
  }
  &:focus-visible {
    outline: 1px solid ${({ theme }) => theme.focusColor};
  }
`;
