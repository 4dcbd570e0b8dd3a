import { clearRequestTimeout, requestTimeout } from 'libs/utility/timing';
import styled, { css, keyframes } from 'libs/varn-styled-components';
import { type ComponentType, useEffect, useState } from 'react';
import { CenteredContent } from '../forms/form-layout';
import { Spinner } from '../spinner-new';
import { getDisplayName } from './get-display-name';

const kDefaultDelayMs = 100;
const kDefaultWidthPixels = 200;
const kDefaultHeightPixels = 200;

interface DelayLoadProps {
  delayMs?: number;
  /** Least size of the place that is held meanwhile. */
  expectedWidth?: number;
  expectedHeight?: number;
  /** Of the content; all there is when absent. */
  height?: number | string;
  border?: boolean;
}

/** Shows a spinner first, so that the rest of a view does not wait for content that is expensive to draw. */
export const withDelayLoad =
  (delayMsOption = kDefaultDelayMs) =>
  <P extends { readyToDisplayContent?: boolean }>(Wrapped: ComponentType<P>) => {
    const WithDelayLoad = (props: Omit<P, 'readyToDisplayContent'> & DelayLoadProps) => {
      const [isReady, setIsReady] = useState(false);
      useEffect(() => {
        const timeout = requestTimeout(() => setIsReady(true), props.delayMs ?? (delayMsOption || kDefaultDelayMs));
        return () => clearRequestTimeout(timeout);
      }, []);

      if (!isReady) {
        const { expectedWidth = kDefaultWidthPixels, expectedHeight = kDefaultHeightPixels } = props;
        return (
          <Placeholder style={{ minWidth: expectedWidth, minHeight: expectedHeight }}>
            <CenteredContent>
              <Spinner mode="color" />
            </CenteredContent>
          </Placeholder>
        );
      }
      return (
        <Content style={{ height: props.height ?? '100%' }} $border={props.border}>
          <Wrapped {...({ ...props, readyToDisplayContent: true } as unknown as P)} />
        </Content>
      );
    };
    WithDelayLoad.displayName = `withDelayLoad(${getDisplayName(Wrapped)})`;
    return WithDelayLoad;
  };

const Placeholder = styled.div`
  display: flex;
`;

const appear = keyframes`
  from { opacity: 0.1; }
`;

const Content = styled.div<{ $border?: boolean }>`
  display: flex;
  flex-grow: 1;
  box-sizing: border-box;
  animation: ${appear} 300ms ease-out;
  ${({ theme, $border }) =>
    $border &&
    css`
      border: 1px solid ${theme.chromeBorderColor};
      border-radius: 3px;
    `}
`;
