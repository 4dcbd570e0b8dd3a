/*
 * Shows one plug-in error as rows of label and value and, where its type is 'authentication', a
 * button with which the user authorises the plug-in. The view brings both the error and the
 * manager. The button records the authorisation, has the manager load the plug-ins again and leads
 * back to their list. For that last step the view model needs the container that it is given when
 * the panel is first shown.
 */
import { MessageWithIcon } from 'libs/components/message-texts';
import { StandardButton } from 'libs/components/standard-buttons';
import { Text } from 'libs/components/text/text';
import { localise } from 'libs/localisation/localise';
import { PluginIntegrity, trustPlugin } from 'libs/varn-plugins/plugin-integrity';
import { PluginsIO } from 'libs/varn-plugins/plugins-io';
import {
  isPropertiesPanelsContainer,
  type PropertiesPanelsContainer,
} from 'libs/varn-properties/models/panels-container';
import type { PropertiesPanel } from 'libs/varn-properties/models/properties-plugins';
import styled from 'libs/varn-styled-components';
import type { ReactNode } from 'react';
import type { PluginErrorView } from './plugins-popup-model';
import { kPluginsManagerId } from './plugins-status-bar-button';

export class PluginErrorViewModel implements PropertiesPanel {
  readonly desiredWidth = 380;
  private container: PropertiesPanelsContainer | undefined;

  constructor(readonly view: PluginErrorView) {}

  onDidFirstShow(container: PropertiesPanelsContainer): void {
    if (isPropertiesPanelsContainer(container)) this.container = container;
  }

  /** The user's word, for the plug-in as it is now: it is loaded at once. */
  async authorize(): Promise<void> {
    const { manager, error } = this.view;
    // The files are read anew, so the authorisation is for what they contain at the click and not
    // when the error arose. It must be recorded before tryAgain, whose pass refuses a plug-in
    // without it.
    trustPlugin(error.descriptor, new PluginIntegrity(await PluginsIO.readAll()));
    // Does not wait for the pass: meanwhile the manager's entry for this file says that it is
    // being loaded.
    manager.tryAgain(error.descriptor);
    this.container?.navigateTo(manager.pluginsPopup, kPluginsManagerId);
  }
}

const kAuthorize = localise('plugin-error.buttonTitle', 'Authorize this plugin');

/** By the folder of the plug-in: from when on what was authorised counts. */
const kFromNowOn: Record<string, string> = {
  Devices: localise(
    'plugin-error.find.devices',
    'You can use it at once: choose "Find devices" where you add devices to a recording.',
  ),
  'Stimulator Waveforms': localise(
    'plugin-error.silent-outputs',
    'You can use it at once. A protocol that stimulates with it goes on as before: it shows and gives the new version when it was stopped.',
  ),
  Calculations: localise(
    'plugin-error.computed-at-once',
    'You can use it at once. What already uses it in this project is computed then.',
  ),
};

export function PluginError({ model }: { model: PluginErrorViewModel }) {
  const { descriptor, type, message, stackDetails } = model.view.error;
  // Either kind of separator counts, and the first folder that has a text wins:
  // 'User\Devices\Sine\Sine.js' gives 'Devices'. A path without such a folder gets the text for
  // calculations.
  const folder = descriptor.relPath.split(/[\\/]/).find(name => name in kFromNowOn) ?? 'Calculations';
  return (
    <Rows>
      <Row label="Plugin:">{descriptor.name}</Row>
      <Row label="Path:">
        <Path>{descriptor.relPath}</Path>
      </Row>
      <Row label="Error:">{message}</Row>
      {type === 'authentication' ? (
        <Row label="">
          <Authorization>
            <Text lineHeightInEm={1.4} intent="muted">
              {localise(
                'plugin-error.what.it.may',
                'A plugin is a program: it can read and change everything that you can. Authorize it only if you know where it comes from.',
              )}
            </Text>
            <StandardButton text={kAuthorize} title={kAuthorize} onClick={() => void model.authorize()} />
            <MessageWithIcon iconType="vki-info-inverse" iconSize={16} messages={kFromNowOn[folder]} />
          </Authorization>
        </Row>
      ) : (
        stackDetails && (
          <Row label="Details">
            <Details>{stackDetails}</Details>
          </Row>
        )
      )}
    </Rows>
  );
}

/**
 * A fragment, so that label and value are each a cell of the grid in Rows; an element around them
 * would put both into one cell.
 */
const Row = ({ label, children }: { label: string; children: ReactNode }) => (
  <>
    <Text intent="muted" lineHeightInEm={1.4}>
      {label}
    </Text>
    <Value>{children}</Value>
  </>
);

/**
 * The zero minimum lets the second column become narrower than its content, so that a long path
 * breaks instead of widening the panel.
 */
const Rows = styled.div`
  display: grid;
  grid-template-columns: max-content minmax(0, 1fr);
  gap: 8px 12px;
  padding: 4px 0;
`;

const Value = styled.div`
  color: ${({ theme }) => theme.textColor(3)};
  font-size: 13px;
  line-height: 1.4;
  overflow-wrap: anywhere;
  user-select: text;
`;

const Path = styled.span`
  word-break: break-all;
`;

/**
 * Keeps the line breaks of the stack, and scrolls beyond its greatest height.
 */
const Details = styled.div`
  overflow: auto;
  ${({ theme }) => theme.getNarrowThemedScrollbarCss()}
  max-height: 160px;
  color: ${({ theme }) => theme.textColor(2)};
  font-size: 11px;
  white-space: pre-wrap;
`;

const Authorization = styled.div`
  display: flex;
  flex-direction: column;
  align-items: flex-start;
  gap: 8px;
`;
