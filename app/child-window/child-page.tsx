/** The page of a child window that works on models of the main window. */
import { changeTheme, getThemeFromId } from 'app/theme/active-theme';
import { PartBoundary } from 'app/window/part-boundary';
import { MinimalUIStore } from 'libs/varn-state/minimal-ui-store';
import { setMinimalUIStore } from 'libs/varn-state/minimal-ui-store-access';
import { ThemeProvider } from 'libs/varn-styled-components';
import { getInitializationState } from 'libs/window-manager/child-window/initialization-state';
import { makeProxyModel } from 'libs/window-manager/child-window/proxy-models';
import { kEventsChannel, kThemeChange, MainWindowEventType } from 'libs/window-manager/proxy-protocol';
import { runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { type ComponentType, useEffect } from 'react';
import { createRoot } from 'react-dom/client';
import { getShell } from 'shell/page/current-shell';

type Panel = ComponentType<{ model: object }>;

/** By the paths that the main window names. Nothing else is ever loaded. */
const panels: Readonly<Record<string, () => Promise<Panel>>> = {
  'modules/sampling/sampling-control/sampling-control-panel': async () =>
    (await import('modules/sampling/sampling-control/sampling-control-panel')).SamplingControlPanel as unknown as Panel,
};

const { componentPath, themeId } = getInitializationState();
const store = new MinimalUIStore();
setMinimalUIStore(store);
takeTheme(themeId);
getShell().messages.on(kThemeChange, id => takeTheme(String(id)));

const loadPanel = panels[componentPath];
if (!loadPanel) throw new Error(`There is no panel "${componentPath}" for a window of its own`);
const PanelOfWindow = await loadPanel();

const Window = observer(function Window({ model }: { model: object }) {
  useEffect(() => getShell().messages.send(kEventsChannel, { type: MainWindowEventType.LoadComplete }), []);
  return (
    <ThemeProvider theme={store.theme}>
      <PartBoundary isView>
        <PanelOfWindow model={model} />
      </PartBoundary>
    </ThemeProvider>
  );
});

const place = document.getElementById('reactMain');
if (place) createRoot(place).render(<Window model={makeProxyModel()} />);

/** The choice was stored by the main window. */
function takeTheme(id: string): void {
  const theme = getThemeFromId(id);
  runInAction(() => {
    store.themeId = theme.id;
    changeTheme(theme.id, false);
  });
}
