import { getThemeFromId } from 'app/theme/active-theme';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { ThemeProvider } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useMemo } from 'react';

/** Gives every view below the window's theme. */
export const AppThemeProvider = observer(function AppThemeProvider({ children }: { children?: ReactNode }) {
  const store = getUIStore();
  const theme = store?.theme ?? getThemeFromId('DEFAULT');
  const isColorblind = store?.colorblindOn;
  // The theme's colours follow the colour-blind mode, but views ask for them again only when they get another theme.
  const provided = useMemo(() => ({ ...theme }), [theme, isColorblind]);
  return <ThemeProvider theme={provided}>{children}</ThemeProvider>;
});
