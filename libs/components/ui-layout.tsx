/** Boxes for the groups of a settings view. */
import { kUIDisabledOpacity } from 'app/theme/theme-interfaces';
import styled from 'libs/varn-styled-components';
import type { HTMLAttributes } from 'react';

export const UIRow = styled.div`
  display: flex;
  align-items: center;
  gap: 8px;
`;

export const UIColumn = styled.div`
  display: flex;
  flex-direction: column;
  gap: 8px;
`;

export const UILineSeparator = styled.hr.withConfig({
  shouldForwardProp: name => name !== 'margin',
})<{ margin?: string }>`
  align-self: stretch;
  margin: ${({ margin = '8px 0' }) => margin};
  border: none;
  border-top: 1px solid ${({ theme }) => theme.subtleDialogSeparatorColor};
`;

interface SneezeGuardProps extends HTMLAttributes<HTMLDivElement> {
  disabled?: boolean;
}

/** While it is disabled, nothing in it can be used, neither by pointer nor by keyboard. */
export const SneezeGuard = ({ disabled = false, ...rest }: SneezeGuardProps) => (
  <div {...rest} inert={disabled} aria-disabled={disabled || undefined} />
);

interface UIContainerProps extends SneezeGuardProps {
  orientation?: 'horizontal' | 'vertical';
}

/** Shows its content disabled with itself. */
export const UIContainer = ({ orientation = 'vertical', disabled, children, ...rest }: UIContainerProps) => {
  const Direction = orientation === 'vertical' ? UIColumn : UIRow;
  return (
    <SneezeGuard {...rest} disabled={disabled}>
      <Direction style={{ opacity: disabled ? kUIDisabledOpacity : undefined }}>{children}</Direction>
    </SneezeGuard>
  );
};

/** One framed group of a schedule's settings. */
export const ScheduleUIContainer = styled(UIContainer)`
  padding: 12px;
  border: 1px solid ${({ theme }) => theme.panelBorder};
  border-radius: 4px;
`;
