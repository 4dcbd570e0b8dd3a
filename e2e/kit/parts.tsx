/** What the sections of the kit's page are laid out with. */
import styled from 'libs/varn-styled-components';
import type { ReactNode } from 'react';

/**
 * The browser picks the number of columns from the 600px ideal width: two fit once the content is
 * 1214px wide (600 + 14 + 600), and anything narrower gets one.
 */
export const Columns = styled.div`
  padding: 14px;
  columns: 600px;
  column-gap: 14px;
`;

/**
 * Frame is a const declared further down; that works because Card reads it on rendering, after the
 * module has run.
 */
export const Card = ({ title, children }: { title: string; children: ReactNode }) => (
  <Frame aria-label={title}>
    <h2>{title}</h2>
    {children}
  </Frame>
);

/**
 * Without break-inside a card could be split between two columns. The bottom margin parts the
 * cards stacked in one column, since column-gap acts only between columns.
 */
const Frame = styled.section`
  position: relative;
  break-inside: avoid;
  margin-bottom: 14px;
  padding: 14px;
  border: 1px solid ${({ theme }) => theme.panelBorder};
  border-radius: 4px;
  background: ${({ theme }) => theme.backgroundColor(5)};

  h2 {
    margin: 0 0 14px;
    color: ${({ theme }) => theme.textColor(2)};
    font-size: 12px;
    font-weight: 500;
  }
`;

export const Row = styled.div`
  display: flex;
  flex-wrap: wrap;
  align-items: center;
  gap: 10px;
  margin-bottom: 12px;

  &:last-child {
    margin-bottom: 0;
  }
`;

export type ForcedState = 'hover' | 'active' | 'focus';

/** The first control inside is photographed as if the pointer or the keyboard were on it. */
export const Forced = ({ state, children }: { state: ForcedState; children: ReactNode }) => (
  <span data-forced={state}>{children}</span>
);

/**
 * The seven tracks match the seven cells StatesTable emits for a row: name, rest, three forced
 * states, on and disabled. A new state needs another track here, or its cells wrap and shift the
 * rows below.
 */
const Grid = styled.div`
  display: grid;
  grid-template-columns: 96px repeat(6, auto);
  gap: 10px;
  align-items: center;
  justify-items: start;
  color: ${({ theme }) => theme.textColor(2)};
  font-size: 12px;
`;

interface StateProps {
  isToggledOn?: boolean;
  disabled?: boolean;
}

/** A table of controls: a row for each, a column for each state. */
export const StatesTable = ({ rows }: { rows: [name: string, draw: (state: StateProps) => ReactNode][] }) => (
  <Grid>
    {['', 'Rest', 'Pointer over', 'Pressed', 'Focused', 'On', 'Disabled'].map(title => (
      <span key={title}>{title}</span>
    ))}
    {rows.flatMap(([name, draw]) => [
      <span key={name}>{name}</span>,
      <span key={`${name} rest`}>{draw({})}</span>,
      ...(['hover', 'active', 'focus'] as const).map(state => (
        <Forced key={`${name} ${state}`} state={state}>
          {draw({})}
        </Forced>
      )),
      <span key={`${name} on`}>{draw({ isToggledOn: true })}</span>,
      <span key={`${name} disabled`}>{draw({ disabled: true })}</span>,
    ])}
  </Grid>
);
