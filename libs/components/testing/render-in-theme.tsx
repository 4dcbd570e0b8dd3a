/** For tests of views: draws them as a page does, in the dark theme unless told otherwise. */
import { type RenderResult, render } from '@testing-library/react';
import { darkTheme } from 'app/theme/dark-theme';
import type { Theme } from 'app/theme/theme-interfaces';
import { ThemeProvider } from 'libs/varn-styled-components';
import type { ReactElement } from 'react';

export const renderInTheme = (element: ReactElement, theme: Theme = darkTheme): RenderResult =>
  render(element, { wrapper: ({ children }) => <ThemeProvider theme={theme}>{children}</ThemeProvider> });
