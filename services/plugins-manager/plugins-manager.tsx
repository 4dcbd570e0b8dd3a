import { Glyph } from 'libs/components/glyph';
import { List } from 'libs/components/list/components/list';
import { ListContainer, ListHeaderRow, ListRow } from 'libs/components/list/components/list-row';
import { BorderlessButton } from 'libs/components/standard-buttons';
import { Text } from 'libs/components/text/text';
import { kCommonTxtErrors } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import type { PluginError } from 'libs/varn-plugins/plugins-error';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { PluginErrorView, type PluginsPopupModel } from './plugins-popup-model';

const kHowToWrite = localise('plugins-manager.how.to.write', 'How to write a plug-in');
/** Of errors, and of those that have been dealt with while the list is open. */
const kMessages = localise('plugins-manager.messages', 'Messages');
const kLoaded = localise('plugins-manager.loaded', 'Loaded');
const showGuide = async () => (await import('./plugin-guide-dialog')).showPluginGuide();

/** Everything that was found in the plug-in folders. What needs the user stands first. */
export const PluginsManager = observer(function PluginsManager({ model }: { model: PluginsPopupModel }) {
  const { plugins, pluginsWithErrors } = model.manager;
  const count = pluginsWithErrors.length;
  return (
    <Column id="plugins-list">
      <Summary>
        <Text weight="semibold" displayMode="inline">
          {localise('plugins-manager.numPluginsLoaded', '${0} Plugin(s) loaded', plugins.length)}
          {count > 0 && ','}
        </Text>
        {count > 0 && (
          <Text weight="semibold" displayMode="inline" intent="warning">
            {count} {kCommonTxtErrors}
          </Text>
        )}
      </Summary>
      {model.errorRows.length > 0 && <PluginsErrors model={model} />}
      {plugins.length > 0 && <List model={model.featuresList} />}
      <BorderlessButton text={kHowToWrite} title={kHowToWrite} onClick={() => void showGuide()} />
    </Column>
  );
});

const PluginsErrors = observer(function PluginsErrors({ model }: { model: PluginsPopupModel }) {
  const { manager, featuresList, container } = model;
  const { errorsAreExpanded } = featuresList;
  return (
    <Errors aria-label={kMessages}>
      <ListHeaderRow
        headerTitle={kMessages}
        showExpansionIcon
        isExpanded={errorsAreExpanded}
        pointer="pointer"
        onClick={() => featuresList.toggleErrorsAreExpanded()}
      />
      {errorsAreExpanded &&
        model.errorRows.map(({ key, descriptor: { name }, error }) => {
          const summary = error ? summaryOf(error) : kLoaded;
          const show = (view: PluginErrorView) => container?.navigateTo(view, view.propertiesId);
          return (
            <ListRow
              key={key}
              rowHeight="normal"
              aria-label={`${name}: ${summary}`}
              onClick={error && (() => show(new PluginErrorView(manager, error)))}
            >
              <Names>
                <Text forceSingleLine>{name}</Text>
                <Text forceSingleLine relativeSize={-2} intent={error ? 'warning' : 'muted'} title={error?.message}>
                  {summary}
                </Text>
              </Names>
              {error && (
                <Glyph iconId="vki-caret-right" style={{ alignSelf: 'center', marginRight: 8, fontSize: 14 }} />
              )}
            </ListRow>
          );
        })}
    </Errors>
  );
});

const summaryOf = ({ type, message }: PluginError): string =>
  type === 'authentication'
    ? localise('plugins-manager.waits', 'Does not run until you authorize it')
    : message.replace(/^Error: /, '');

const Column = styled.div`
  display: flex;
  flex-direction: column;
  gap: 8px;
`;

const Summary = styled.div`
  display: flex;
  gap: 8px;
  padding: 4px 0;
`;

const Errors = styled(ListContainer)`
  flex: none;
  max-height: 240px;
`;

const Names = styled.div`
  display: flex;
  flex: 1;
  flex-direction: column;
  justify-content: center;
  min-width: 0;
  padding: 0 8px;
`;
