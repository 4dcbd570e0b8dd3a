import { EmptyPrompt } from 'libs/components/empty-prompt';
import { ErrorBoundary } from 'libs/components/error-boundary';
import { Icon } from 'libs/components/icon';
import { log } from 'libs/varn-log/log';
import { useTheme } from 'libs/varn-styled-components';
import type { ReactNode } from 'react';

interface PartBoundaryProps {
  /** Where there is room for words. */
  isView?: boolean;
  children?: ReactNode;
}

/** A part of the window that fails shows so in its own place, and the others stay. */
export const PartBoundary = ({ isView, children }: PartBoundaryProps) => (
  <ErrorBoundary logFunc={log} errorComponent={error => <Failure error={error} isView={isView} />}>
    {children}
  </ErrorBoundary>
);

function Failure({ error, isView }: { error: Error; isView?: boolean }) {
  const text = `This part is not working: ${error.message}`;
  const icon = <Icon iconId="vki-warning" size={18} color={useTheme().warning} title={text} padding={5} />;
  if (!isView) return icon;
  return (
    <EmptyPrompt role="alert">
      {icon} {text}
    </EmptyPrompt>
  );
}
