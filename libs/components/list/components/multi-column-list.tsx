/** Several flat lists side by side, each under its title. */
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { UILabel } from '../../text/label';
import { FlatList, type FlatListProps } from './flat-list';
import type { MultiColumnListModel } from './list-models';

export interface MultiColumnListProps
  extends Pick<FlatListProps, 'closeAfterSelect' | 'itemAriaLabel' | 'centerAligned'> {
  /**
   * Titles serve as the keys of the columns, so no two columns may share one.
   */
  model: MultiColumnListModel;
  heading?: ReactNode;
  footer?: ReactNode;
}

/**
 * What is left in forLists goes to each column alike, so a choice in any of them calls the same
 * closeAfterSelect. The columns share the width evenly: four get 25% each.
 */
export const MultiColumnList = observer(function MultiColumnList({
  model,
  heading,
  footer,
  ...forLists
}: MultiColumnListProps) {
  return (
    <>
      {heading && <div>{heading}</div>}
      <Columns>
        {model.columns.map(({ title, list }) => (
          <Column key={title} style={{ width: `${100 / model.columns.length}%` }}>
            <UILabel as="span" spaceAfter={4} leftIndent={8} relativeSize={-1}>
              {title}
            </UILabel>
            <FlatList {...forLists} model={list} />
          </Column>
        ))}
      </Columns>
      {footer && <div>{footer}</div>}
    </>
  );
});

/**
 * A height limit set on the parent is handed down through max-height, and min-height 0 lets the
 * columns shrink below their content instead of growing past that limit.
 */
const Columns = styled.div`
  display: flex;
  min-height: 0;
  max-height: inherit;
`;

const Column = styled.div`
  display: flex;
  flex-direction: column;
  align-items: center;
  box-sizing: border-box;
  min-width: 0;
  min-height: 0;
  max-height: inherit;
`;
