/*
 * Draws the help button of the toolbar, with a separator above it in the same column. A click
 * hands the support address to openOutside, which deals with a failure itself, so nothing is
 * awaited here.
 */
import { RightSidebarToolsSeparator } from 'libs/components/right-sidebar-toolstrip-separator';
import { BorderlessButton } from 'libs/components/standard-buttons';
import { HelpContent, hoverHelp } from 'libs/varn-help';
import styled from 'libs/varn-styled-components';
import { kQelSupportUrl } from './help-and-support-interfaces';
import { openOutside } from './open-outside';

/**
 * Depends on no props, so it is built once and not again with each render.
 */
const help = (
  <HelpContent
    title="Help and support"
    content={[{ icon: 'click', content: 'Single click to open the support page in your browser' }]}
  />
);

export const HelpAndSupportToolbarUI = () => (
  <Column>
    <RightSidebarToolsSeparator />
    <BorderlessButton
      {...hoverHelp(help)}
      size="toolbar"
      icon="vki-support-chatbubbles"
      title="Help and support"
      aria-label="Help and support"
      onClick={() => openOutside(kQelSupportUrl)}
    />
  </Column>
);

const Column = styled.div`
  display: flex;
  flex-direction: column;
  gap: 4px;
  margin: 2px;
`;
