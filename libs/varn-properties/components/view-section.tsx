/*
 * Wraps a section in a component that draws a header and then the section with the same props. It
 * takes two calls: one with the options, one with the component. The header leads on to a deeper
 * view through the container, if there is a model to open it on.
 */
import { StyledText } from 'libs/components/text/styled-text';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { ComponentType } from 'react';
import { ShowSubPropertiesButton } from './show-sub-properties-button';

export interface PropertiesViewSectionOptions<M = unknown> {
  title?: string | ((model: M) => string);
  /** Of a deeper view that the header leads to. */
  subPropertiesId?: string;
  /** What that view is opened on; the model itself when absent. */
  subPropertiesModel?: (model: M) => unknown;
}

interface SectionProps<M> {
  /**
   * When absent, the header has no button and a title function is not called, but the section is
   * still drawn.
   */
  model?: M;
  container?: unknown;
}

/** Puts a header above a section. */
export const withPropertiesViewSection =
  <M,>({ title, subPropertiesId, subPropertiesModel = model => model }: PropertiesViewSectionOptions<M>) =>
  <P extends SectionProps<M>>(Section: ComponentType<P>) =>
    observer(function ComponentWithPropertiesViewSection(props: P) {
      const { model, container } = props;
      // A missing title gives undefined and no title element. A title function without a model
      // gives an empty text, and the element stays.
      const titleText = typeof title === 'function' ? (model ? title(model) : '') : title;
      return (
        <div>
          <Header>
            {titleText !== undefined && <StyledText styleName="UISectionTitle">{titleText}</StyledText>}
            {model && subPropertiesId && (
              <ShowSubPropertiesButton
                container={container}
                metadata={subPropertiesModel(model)}
                viewModelId={subPropertiesId}
              />
            )}
          </Header>
          <Section {...props} />
        </div>
      );
    });

const Header = styled.div`
  display: flex;
  align-items: center;
  margin-bottom: 4px;
`;
