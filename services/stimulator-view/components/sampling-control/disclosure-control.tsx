import { ClickableArea } from 'libs/components/clickable-area';
import { Glyph } from 'libs/components/glyph';
import { getTextColorFromIntent, Text } from 'libs/components/text/text';
import styled, { useTheme } from 'libs/varn-styled-components';
import { type ReactNode, useState } from 'react';

export const ExpansionTriangle = ({ isExpanded }: { isExpanded: boolean }) => (
  <Glyph
    iconId="vki-list-closed"
    style={{
      flex: 'none',
      fontSize: 18,
      color: getTextColorFromIntent('accent', useTheme()),
      transform: `rotate(${isExpanded ? 90 : 0}deg)`,
    }}
  />
);

interface DisclosureControlProps {
  disclosureName: string;
  /** Of what is not seen while it is collapsed. */
  summary: string;
  disclosableContent: ReactNode;
  isInitiallyExpanded: boolean;
}

export function DisclosureControl({
  disclosureName,
  summary,
  disclosableContent,
  isInitiallyExpanded,
}: DisclosureControlProps) {
  const [isExpanded, setExpanded] = useState(isInitiallyExpanded);
  return (
    <div>
      <Top
        showFocus
        aria-label={`${disclosureName} disclosure control`}
        aria-expanded={isExpanded}
        onClick={() => setExpanded(!isExpanded)}
      >
        <ExpansionTriangle isExpanded={isExpanded} />
        <Text forceSingleLine intent="muted" title={isExpanded ? undefined : summary}>
          {`${disclosureName}: ${isExpanded ? '' : summary}`}
        </Text>
      </Top>
      {isExpanded && <Content>{disclosableContent}</Content>}
    </div>
  );
}

const Top = styled(ClickableArea)`
  display: flex;
  align-items: center;
  gap: 4px;
  max-width: 100%;
`;

const Content = styled.div`
  display: flex;
  flex-direction: column;
  gap: 8px;
  margin: 10px 0 0 30px;
`;
