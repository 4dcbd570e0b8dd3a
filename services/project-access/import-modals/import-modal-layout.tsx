import { ModalType } from 'libs/components/hoc/modal-size';
import { withModal } from 'libs/components/hoc/with-modal';
import styled from 'libs/varn-styled-components';
import type { ComponentType, ReactNode } from 'react';
import { Details, ErrorDetails, getIcon, ImportContainer, ImportTitle, StatusIcon } from './presentation-components';

interface ImportModalLayoutProps {
  /** As `getIcon` knows them. */
  icon: string;
  /** In place of the icon. */
  progress?: ReactNode;
  title: string;
  details?: ReactNode;
  errorDetails?: string;
  /** Each in its row. */
  buttons: ReactNode;
  testId?: string;
}

export const ImportModalLayout = ({
  icon,
  progress,
  title,
  details,
  errorDetails,
  buttons,
  testId,
}: ImportModalLayoutProps) => (
  <ImportContainer data-testid={testId}>
    {progress ?? <StatusIcon>{getIcon(icon)}</StatusIcon>}
    <ImportTitle>{title}</ImportTitle>
    {details && <Details>{details}</Details>}
    {errorDetails && <ErrorDetails>{errorDetails}</ErrorDetails>}
    <Room />
    <Buttons>{buttons}</Buttons>
  </ImportContainer>
);

const Room = styled.div`
  flex: 1 0 16px;
`;

const Buttons = styled.div`
  display: flex;
  flex: none;
  gap: 8px;
`;

/** The dialogs of an import all have one size, so that nothing jumps from screen to screen. */
export const asImportModal = <P extends object>(Content: ComponentType<P>) =>
  withModal(undefined, { type: ModalType.Centered, width: 480, height: 320 })(Content);
