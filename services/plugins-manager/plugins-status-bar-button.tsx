import { AppThemeProvider } from 'app/theme/app-theme-provider';
import { Glyph } from 'libs/components/glyph';
import { StyledStatusBarButton } from 'libs/components/status-bar-button';
import { localise } from 'libs/localisation/localise';
import { HelpContent, hoverHelp } from 'libs/varn-help';
import { ShowPropertiesViewInPopupButton } from 'libs/varn-properties/components/show-in-popup-button';
import { ThemeProvider, useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { PluginsPopupModel } from './plugins-popup-model';

export const kPluginsManagerId = 'Plugins Manager';
const kTitle = localise('plugins-status-bar-button.title', 'Show plugins list');

const kHelpContent = (
  <HelpContent
    title="Plugins"
    content={[
      {
        icon: 'click',
        content: 'Click to list your plugins, to authorize those that wait for it, and to read how they are written.',
      },
    ]}
  />
);

/** Calls for attention while there are plug-ins that could not be loaded. */
export const PluginsStatusBarButton = observer(function PluginsStatusBarButton({
  model,
}: {
  model?: PluginsPopupModel;
}) {
  const barTheme = useTheme();
  if (!model) return null;
  const { showing, manager } = model;
  const hasErrors = manager.pluginsWithErrors.length > 0;
  return (
    // The bar is dark in both themes, the popup that opens from it is not.
    <AppThemeProvider>
      <ShowPropertiesViewInPopupButton
        model={model}
        propertiesViewModelId={kPluginsManagerId}
        hoverText={kTitle}
        popupOffsetX={30}
        appearFrom="bottom left"
        show={showing}
        onOpen={() => model.toggleShowPopup()}
        onClose={() => model.show(false)}
      >
        <ThemeProvider theme={() => barTheme}>
          <StyledStatusBarButton
            title={kTitle}
            aria-label={kTitle}
            aria-controls={showing ? 'plugins-list' : undefined}
            aria-pressed={showing}
            {...hoverHelp(kHelpContent)}
          >
            <Glyph
              iconId={hasErrors ? 'vki-device-connection3 vki-pulse' : 'vki-device-connection3'}
              style={{ fontSize: 16, color: hasErrors ? barTheme.otherColor('warning') : '#fff' }}
            />
          </StyledStatusBarButton>
        </ThemeProvider>
      </ShowPropertiesViewInPopupButton>
    </AppThemeProvider>
  );
});
