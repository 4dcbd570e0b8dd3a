/**
 * Every control in every state, one card for each file in `sections`. The address chooses the look: ?theme=light,
 * ?colorblind, ?only=buttons.
 */
import './polyfill';
import 'app/theme/tokens.css';
import './kit.css';
import { getActiveTheme } from 'app/theme/active-theme';
import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';
import { ThemeProvider } from 'libs/varn-styled-components';
import type { ComponentType } from 'react';
import { createRoot } from 'react-dom/client';
import { setHost } from 'shell/host/current-host';
import type { Host } from 'shell/host/host';
import { Card, Columns } from './parts';

/**
 * What each module in `sections` has to export: the title of its card and, as default, the
 * component inside it.
 */
interface Section {
  title: string;
  default: ComponentType;
}

/**
 * `eager` has the modules loaded before this code runs, so they can be rendered without waiting.
 * The keys are their paths.
 */
const sections = import.meta.glob<Section>('./sections/*.tsx', { eager: true });
const choice = new URLSearchParams(location.search);
const isLight = choice.get('theme') === 'light';
/**
 * The word alone is enough; its value is not looked at, so `colorblind=0` turns it on, too.
 */
const isColorblind = choice.has('colorblind');

document.documentElement.dataset.theme = isLight ? 'light' : 'dark';
// The attribute exists in both cases, so a style has to ask for the value `on`.
document.documentElement.dataset.colorblind = isColorblind ? 'on' : '';
getUserPreferencesStore().rxUserPreferences({ theme: isLight ? 'LIGHT' : 'DEFAULT', colorblind: isColorblind });

/** A computer with one file of 1.5 MB at every path that does not say "missing". */
const host: Partial<Host> = {
  facts: { system: 'linux' } as Host['facts'],
  status: path =>
    path.includes('missing') ? undefined : ({ kind: 'file', size: 1_500_000 } as ReturnType<Host['status']>),
  openOutside: async () => undefined,
};
// The cast hides that only three members exist: a section that uses another one compiles but fails
// in the browser, unless it is added above.
setHost(host as Host);

/**
 * Part of a path is enough: `but` finds "./sections/buttons.tsx". The folder belongs to the path
 * as well, so `sections` matches all.
 */
const shown = Object.entries(sections).filter(([path]) => path.includes(choice.get('only') ?? ''));

createRoot(document.getElementById('reactMain') as HTMLElement).render(
  <ThemeProvider theme={getActiveTheme()}>
    <h1 style={{ margin: '14px 14px 0', font: '300 21px var(--font)' }}>Every control in every state</h1>
    <Columns>
      {shown.map(([path, { title, default: Content }]) => (
        <Card key={path} title={title}>
          <Content />
        </Card>
      ))}
    </Columns>
  </ThemeProvider>,
);
