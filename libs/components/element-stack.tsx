/** Draws elements on top of one another in one cell, later ones above, as in an icon with a badge. */
import { kUIDisabledOpacity } from 'app/theme/theme-interfaces';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';

type Align = 'flex-start' | 'center' | 'flex-end';

export interface StackedElement {
  content: ReactNode;
  position?: { hAlign: Align; vAlign: Align };
}

export const kDefaultStackedElementPosition = { hAlign: 'center', vAlign: 'center' } as const;

interface ElementStackProps {
  elements: readonly StackedElement[];
  title?: string;
  disabled?: boolean;
}

export const ElementStack = observer(function ElementStack({ elements, title, disabled }: ElementStackProps) {
  return (
    <Cell title={title} style={{ opacity: disabled ? kUIDisabledOpacity : 1 }}>
      {elements.map(({ content, position = kDefaultStackedElementPosition }, index) => (
        <Layer
          // biome-ignore lint/suspicious/noArrayIndexKey: an element is known by its place in the stack
          key={index}
          style={{ justifyContent: position.hAlign, alignItems: position.vAlign }}
        >
          {content}
        </Layer>
      ))}
    </Cell>
  );
});

const Cell = styled.span`
  display: inline-grid;
  flex: none;
`;

const Layer = styled.span`
  display: flex;
  grid-area: 1 / 1;
`;
