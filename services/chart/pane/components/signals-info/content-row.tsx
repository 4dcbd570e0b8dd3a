/*
 * Lays out a label beside its value in two columns, with a dimmed text style and a separator to go
 * with such rows.
 */
import { Text } from 'libs/components/text/text';
import { UILineSeparator } from 'libs/components/ui-layout';
import styled from 'libs/varn-styled-components';
import type { ReactNode } from 'react';

interface ContentRowProps {
  label: string;
  children: ReactNode;
  valueTestId?: string;
  labelAlignment?: 'start' | 'center';
}

/** A label and its value. */
export const ContentRow = ({ label, children, valueTestId, labelAlignment = 'start' }: ContentRowProps) => (
  <Row style={{ alignItems: labelAlignment }}>
    <Text relativeSize={-1} intent="dim" lineHeightInEm={1.4}>
      {label}
    </Text>
    <Value data-testid={valueTestId}>{children}</Value>
  </Row>
);

/** Takes less room in the eye than what stands around it. */
export const Dimmed = styled.span`
  color: ${({ theme }) => theme.textColor(0)};
`;

export const SeparatorRow = () => <UILineSeparator margin="5px 0" />;

/**
 * The label column is fixed, so values line up from row to row. The zero minimum of the second
 * column lets it shrink below its content; a long value without spaces then breaks anywhere
 * instead of widening the row.
 */
const Row = styled.div`
  display: grid;
  grid-template-columns: 84px minmax(0, 1fr);
  gap: 8px;
  min-height: 20px;
`;

const Value = styled.div`
  min-width: 0;
  color: ${({ theme }) => theme.textColor(3)};
  font-size: 12px;
  font-variant-numeric: tabular-nums;
  line-height: 1.4;
  overflow-wrap: anywhere;
`;
