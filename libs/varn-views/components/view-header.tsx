import { CloseButton } from 'libs/components/close-button';
import { kControlGroupSpacingInPixels } from 'libs/components/control-column';
import { ControlRow, ControlRowBetweenItemSpacer } from 'libs/components/control-row';
import { Icon } from 'libs/components/icon';
import { getTextColorFromIntent } from 'libs/components/text/text';
import { kCommonTxtClose } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { ShowInSidebarButton } from 'libs/varn-properties/components/show-in-sidebar-button';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import styled, { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { HeaderContainer, HeaderRow, kViewIconSize, ViewSubtitle, ViewTitle, ViewTitles } from './view-common';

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
    <>
      <Margin />
      <Titles>
        <ViewTitle>
          {iconId && <Icon iconId={iconId} size={kViewIconSize} color={getTextColorFromIntent('standard', theme)} />}
          <span id={viewTitle}>{viewSubtitle ? `${viewTitle}:` : viewTitle}</span>
        </ViewTitle>
        {viewSubtitle && <ViewSubtitle title={`${hover}: ${viewSubtitle}`}>{viewSubtitle}</ViewSubtitle>}
      </Titles>
      <Margin />
    </>
  );
}

export const ViewHeaderTitle = ViewTitleAndIcon;

/** Gives way before the view's controls do. */
const Titles = styled(ViewTitles)`
  flex-shrink: 1000;
`;

/** Of the title. It goes when there is no room for any of it. */
const Margin = styled.span`
  flex: 0 200 7px;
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
          <Space style={{ flexGrow: 1 }} />
          {headerContent && (
            <>
              {headerContent}
              <Space />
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

/** Between groups of controls. It gives way before the title does. */
const Space = styled.span`
  flex: 0 1000000 ${kControlGroupSpacingInPixels}px;
  min-width: 2px;
`;

const WholeRow = styled(ControlRow)`
  flex: 1;
`;
