/*
 * Shows the tools that the services contribute, in a group at the left and one at the right of a
 * bar. Tools gathers them from the services, sorts each group by priority, and hands each tool the
 * model with the same id. An error boundary around them keeps a failure within the bar.
 */
import { getColorblindState } from 'app/theme/colorblind';
import { darkTheme } from 'app/theme/dark-theme';
import { ErrorBoundary } from 'libs/components/error-boundary';
import type { Service, StatusBarTool } from 'libs/service-api/service-api-interfaces';
import { log } from 'libs/varn-log/log';
import styled, { ThemeProvider } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useMemo } from 'react';

interface StatusBarProps {
  allServices: readonly Service[];
  /** The models behind the tools, by the tools' ids. */
  tools?: { readonly items: readonly { id: string; model: unknown }[] };
}

/** Dark in both themes: its icons are white. */
export const StatusBar = (props: StatusBarProps) => (
  <Bar role="contentinfo" aria-label="Status bar">
    <ErrorBoundary
      logFunc={text => log('Status bar error.', text)}
      errorComponent={error => <Failure>An error occurred: {String(error)}</Failure>}
    >
      <Tools {...props} />
    </ErrorBoundary>
  </Bar>
);

/**
 * A component of its own because an error boundary catches only what its descendants throw. One
 * failing tool replaces the whole group of tools with the message.
 */
const Tools = observer(function Tools({ allServices, tools }: StatusBarProps) {
  const isColorblind = getColorblindState();
  // The copy gives the theme a new identity when the colour-blind state changes, so that styled
  // parts take it up; between changes the same object is kept.
  const theme = useMemo(() => ({ ...darkTheme }), [isColorblind]);
  const all = allServices.flatMap(({ statusBarTools }) => statusBarTools ?? []);
  // A missing priority counts as 0, so a tool without one comes before a tool with 50. Equal
  // priorities keep the order of the services, as the sort is stable. A tool whose id has no item
  // gets undefined as its model.
  const at = (side: StatusBarTool['location']) =>
    all
      .filter(({ location }) => location === side)
      .toSorted((a, b) => (a.priority ?? 0) - (b.priority ?? 0))
      .map(({ id, component: Tool }) => <Tool key={id} model={tools?.items.find(item => item.id === id)?.model} />);
  return (
    <ThemeProvider theme={() => theme}>
      {at('left')}
      <Spacer />
      {at('right')}
    </ThemeProvider>
  );
});

const Bar = styled.div`
  display: flex;
  align-items: stretch;
  box-sizing: border-box;
  width: 100%;
  height: 100%;
  padding: 0 6px;
  border-top: 1px solid color-mix(in srgb, ${({ theme }) => theme.statusBarBackground} 80%, #fff);
  background: ${({ theme }) => theme.statusBarBackground};
  color: ${({ theme }) => theme.statusBarTextColor};
  font-size: 12px;
`;

/**
 * Takes all the free width and so pushes the second group to the right edge.
 */
const Spacer = styled.div`
  flex: 1;
`;

const Failure = styled.span`
  align-self: center;
`;
