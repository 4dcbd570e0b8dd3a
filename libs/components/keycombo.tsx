/** A key combination as a row of key caps. */
import styled from 'libs/varn-styled-components';
import { Fragment } from 'react';
import { Text } from './text/text';

/** Relative text sizes of the key names. */
const sizeMap = { small: -2, medium: 2, large: 6 };

interface KeyComboProps {
  /** In the order shown. */
  keyNames: readonly string[];
  size: keyof typeof sizeMap;
  title?: string;
  disabled?: boolean;
}

export function KeyCombo({ keyNames, size, title, disabled }: KeyComboProps) {
  const relativeSize = sizeMap[size];
  const room = 4 + relativeSize / 2;
  return (
    <Keys>
      {keyNames.map((name, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a key may be there twice
        <Fragment key={index}>
          {index > 0 && (
            <Text intent="dim" relativeSize={relativeSize} disabled={disabled}>
              +
            </Text>
          )}
          <Cap title={title} style={{ padding: `${room - 1}px ${room + 2}px` }}>
            <Text weight="bold" intent="muted" relativeSize={relativeSize} disabled={disabled}>
              {name}
            </Text>
          </Cap>
        </Fragment>
      ))}
    </Keys>
  );
}

const Keys = styled.span`
  display: inline-flex;
  flex-wrap: wrap;
  align-items: center;
  justify-content: center;
  gap: 4px;
`;

const Cap = styled.kbd`
  border: 1px solid ${({ theme }) => theme.uiColor(3)};
  border-radius: 3px;
`;
