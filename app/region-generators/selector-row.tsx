import { Row, RowLabel } from 'libs/components/forms/form-rows';
import { Popover } from 'libs/components/popover/popover';
import { PopoverContent } from 'libs/components/popover/popover-content';
import { PopoverTrigger } from 'libs/components/popover/popover-trigger';
import { StandardButton } from 'libs/components/standard-buttons';
import { StyledText } from 'libs/components/text/styled-text';
import { kCommonTxtSelect } from 'libs/localisation/common-text-constants';
import styled from 'libs/varn-styled-components';
import type { ReactNode } from 'react';

interface SelectorRowProps {
  label: string;
  /** What is selected, in short. */
  summary: ReactNode;
  /** Of the button and of what it opens. */
  heading: string;
  buttonLabel?: string;
  children: ReactNode;
}

/** One line of a form with a selection that is made in a popover. The buttons of such lines stand one under the other. */
export const SelectorRow = ({ label, summary, heading, buttonLabel = heading, children }: SelectorRowProps) => (
  <Row>
    <RowLabel as="span">{label}</RowLabel>
    <Selection>
      <Summary>{summary}</Summary>
      <Popover placement="left" paddingFromContainerEdge={20}>
        <PopoverTrigger asChild>
          <StandardButton text={kCommonTxtSelect} title={heading} aria-label={buttonLabel} icon="vki-selection-list" />
        </PopoverTrigger>
        <PopoverContent aria-label={heading}>
          <Content>
            <StyledText styleName="ModalTitle" overrides={{ rightIndent: 28 }}>
              {heading}
            </StyledText>
            {children}
          </Content>
        </PopoverContent>
      </Popover>
    </Selection>
  </Row>
);

const Selection = styled.div`
  display: grid;
  flex: 1;
  grid-template-columns: minmax(0, 1fr) max-content;
  align-items: center;
  gap: 8px;
`;

const Summary = styled.div`
  display: flex;
  flex-wrap: wrap;
  gap: 4px 0;
  min-width: 0;
`;

const Content = styled.div`
  display: flex;
  flex-direction: column;
  gap: 12px;
  width: 300px;
`;
