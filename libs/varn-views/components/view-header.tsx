import { CloseButton } from 'libs/components/close-button';
import {
  ControlRow,
  ControlRowBetweenGroupSpacer,
  ControlRowBetweenItemSpacer,
  ControlRowFlexibleSpacer,
} from 'libs/components/control-row';
import { Icon } from 'libs/components/icon';
import { getTextColorFromIntent } from 'libs/components/text/text';
import { kCommonTxtClose } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { ShowInSidebarButton } from 'libs/varn-properties/components/show-in-sidebar-button';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import styled, { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { HeaderContainer, HeaderRow, kViewIconSize, ViewSubtitle, ViewTitle } from './view-common';

interface ViewTitleAndIconProps {
  viewTitle: string;
  /** The recording that the view shows. */
  viewSubtitle?: string;
  iconId?: string;
}

export function ViewTitleAndIcon({ viewTitle, viewSubtitle, iconId }: ViewTitleAndIconProps) {
  const theme = useTheme();
  const hover = localise('view-name-and-icon.subtitle.hover', 'Recording shown in this view');
  return (
    <Line>
      {iconId && (
        <IconBox>
          <Icon iconId={iconId} size={kViewIconSize} color={getTextColorFromIntent('standard', theme)} />
        </IconBox>
      )}
      <ViewTitle id={viewTitle}>{viewSubtitle ? `${viewTitle}:` : viewTitle}</ViewTitle>
      {viewSubtitle && <ViewSubtitle title={`${hover}: ${viewSubtitle}`}>{viewSubtitle}</ViewSubtitle>}
    </Line>
  );
}

export const ViewHeaderTitle = ViewTitleAndIcon;

const Line = styled.div`
  display: flex;
  align-items: center;
  min-width: 0;
  margin: 0 6px 0 8px;
  overflow: hidden;
`;

const IconBox = styled.span`
  display: flex;
  flex: none;
  align-items: center;
  justify-content: center;
  margin-right: 8px;
`;

interface ViewHeaderProps extends Omit<ViewTitleAndIconProps, 'iconId'> {
  viewIconId?: string;
  /** The properties view that belongs to the view. */
  propertiesViewKey?: string;
  /** Controls of the view. */
  headerContent?: ReactNode;
  /** A `ViewToolBar` follows. */
  hasToolbar?: boolean;
  onCloseClick?: () => void;
}

export const ViewHeader = observer(function ViewHeader({
  viewTitle,
  viewSubtitle,
  viewIconId,
  propertiesViewKey,
  headerContent,
  hasToolbar,
  onCloseClick,
}: ViewHeaderProps) {
  return (
    <HeaderContainer>
      <HeaderRow $hasToolbar={hasToolbar}>
        <WholeRow>
          <ViewTitleAndIcon viewTitle={viewTitle} viewSubtitle={viewSubtitle} iconId={viewIconId} />
          {propertiesViewKey && (
            <ShowInSidebarButton
              propertiesViewModelId={propertiesViewKey}
              isSelected={getUIStore()?.idOfActiveProperties === propertiesViewKey}
            />
          )}
          <ControlRowFlexibleSpacer flexWidth={1} />
          {headerContent && (
            <>
              {headerContent}
              <ControlRowBetweenGroupSpacer />
            </>
          )}
          <CloseButton
            aria-label={localise('view-header.close.btn.aria', 'close ${0}', viewTitle)}
            title={kCommonTxtClose}
            onClick={onCloseClick}
          />
          <ControlRowBetweenItemSpacer />
        </WholeRow>
      </HeaderRow>
    </HeaderContainer>
  );
});

const WholeRow = styled(ControlRow)`
  flex: 1;
`;
