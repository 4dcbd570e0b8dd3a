import { kUIDisabledOpacity } from 'app/theme/theme-interfaces';
import { Glyph } from 'libs/components/glyph';
import styled, { useTheme } from 'libs/varn-styled-components';
import type { ReactNode } from 'react';

const kIndent = 16;
const kLabelWidth = 110;

interface ElementRowProps {
  /** Without it the column of labels stays empty; `null` gives its room to the content. */
  label?: string | null;
  /** Of the control that the label names. */
  labelId?: string;
  indentLevel?: number;
  isDimmed?: boolean;
  topAlign?: boolean;
  children: ReactNode;
}

/** One line of a settings panel: the name, and what is set. */
export function ElementRow({ label, labelId, indentLevel = 0, isDimmed, topAlign, children }: ElementRowProps) {
  return (
    <Row style={{ paddingLeft: indentLevel * kIndent, alignItems: topAlign ? 'flex-start' : undefined }}>
      {label !== null && (
        <Label id={labelId} title={label} $isDimmed={isDimmed}>
          {label}
        </Label>
      )}
      <Value>{children}</Value>
    </Row>
  );
}

/** What went wrong, on hover. */
export function ActionWarning({ message }: { message: string }) {
  const color = useTheme().otherColor('warning');
  return (
    <span role="img" aria-label="action-warning" title={message} style={{ color, fontSize: 18, flex: 'none' }}>
      <Glyph iconId="vki-warning" />
    </span>
  );
}

const Row = styled.div`
  display: flex;
  align-items: center;
  gap: 8px;
  min-height: 26px;
`;

const Label = styled.span<{ $isDimmed?: boolean }>`
  flex: none;
  width: ${kLabelWidth}px;
  overflow: hidden;
  color: ${({ theme }) => theme.textColor(2)};
  line-height: 26px;
  opacity: ${({ $isDimmed }) => ($isDimmed ? kUIDisabledOpacity : 1)};
  text-overflow: ellipsis;
  white-space: nowrap;
`;

const Value = styled.div`
  display: flex;
  flex: 1;
  align-items: center;
  gap: 8px;
  min-width: 0;
`;
