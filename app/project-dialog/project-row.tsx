/** One project in the dialog: what is the matter with it, and what can be done. */
import type { Theme } from 'app/theme/theme-interfaces';
import { PrimaryActionButton, SecondaryActionButton } from 'libs/components/action-buttons';
import { Icon } from 'libs/components/icon';
import { IconWithBadge } from 'libs/components/icon-with-badge';
import { ListButton } from 'libs/components/list/components/list-button';
import { getListGenericCellStyle, ListButtonCell, ListCell, ListRow } from 'libs/components/list/components/list-row';
import { PopoverWithOptions } from 'libs/components/popover-with-options';
import { StyledText } from 'libs/components/text/styled-text';
import { getTextColorFromIntent } from 'libs/components/text/text';
import { kCommonTxtCancel } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { getProjectNameFromPath } from 'libs/varn-projects/projects-util';
import styled, { useTheme } from 'libs/varn-styled-components';
import { DriveType } from 'libs/zorbel';
import { observer } from 'mobx-react-lite';
import type { MouseEvent, ReactNode } from 'react';
import type { Path } from 'shell/host/host';
import {
  generateWarningMessages,
  getProjectPathDisplayText,
  type ProjectDialogModel,
  type ProjectStatus,
  TDisplayedPopover,
} from './project-dialog-model';

/**
 * `path` stands for the project throughout: the row asks the model for status, highlight and
 * popovers with it.
 */
interface ProjectRowProps {
  model: ProjectDialogModel;
  path: Path;
}

/**
 * Works out the status once per render and hands it down, so that text, badge and buttons agree.
 * As a MobX observer, the row renders again when observable state that the model read for this
 * changes.
 */
export const ProjectRow = observer(function ProjectRow({ model, path }: ProjectRowProps) {
  const theme = useTheme();
  const status = model.getProjectStatus(path);
  const isHighlighted = model.highlightedProjectPath === path;
  const { title, ...style } = getRowStyle(status, theme);
  // React hands events up the component tree, so a double click in a popover can arrive here even
  // if its DOM node lies elsewhere; `contains` turns that away. `closest` also catches a click on
  // the icon within a button.
  const open = ({ target, currentTarget }: MouseEvent) => {
    // Two clicks on a button, or in the popover that it opens, are not meant for the project.
    if (!currentTarget.contains(target as Element) || (target as Element).closest('button')) return;
    // A legacy project is only offered the upgrade. `exists` is not asked: a missing project takes
    // the same way as a present one, and the popover about it appears when the model says so.
    if (status.isLegacy) model.openUpgradeProjectDialog(path);
    else void model.openSelectedProject(path);
  };
  return (
    <Row
      rowHeight="tall"
      title={title}
      aria-label={getProjectNameFromPath(path)}
      isSelected={status.isActive}
      backgroundColor={isHighlighted ? theme.backgroundColor(5) : undefined}
      onlyShowButtonsOnHover={!isHighlighted}
      onDoubleClick={open}
    >
      <ProjectRowText {...style} path={path} status={status} />
      <RowButtons model={model} path={path} status={status} />
    </Row>
  );
});

/**
 * Absent colours mean the default look; without `badgeIcon` the plain icon is shown.
 */
interface RowStyle {
  title: string;
  iconColor?: string;
  titleColor?: string;
  subtitleColor?: string;
  badgeIcon?: string;
  badgeColor?: string;
}

/** What is said last holds: a project that is gone is shown as that, wherever it lay. */
export function getRowStyle({ isActive, isLegacy, exists }: ProjectStatus, theme: Theme): RowStyle {
  // The checks below are not exclusive, and a later one overwrites just what it sets. An active
  // project that is missing gets the missing title, a dim name and the danger badge, but keeps the
  // info colour on icon and path.
  let style: RowStyle = { title: localise('project-row.regular.title', 'Double-click to open this project') };
  if (isActive) {
    const color = getTextColorFromIntent('info', theme);
    const title = localise('project-row.active.title', 'This project is open');
    style = { title, iconColor: color, titleColor: color, subtitleColor: color };
  }
  // Spreading keeps the colours of a project that is also active; `title` has to come after the
  // spread to win.
  if (isLegacy) {
    const title = localise('project-row.legacy.title', 'This project has to be upgraded before it can be used');
    style = { ...style, title, badgeIcon: 'vki-upgrade', badgeColor: theme.otherColor('accent') };
  }
  // Has to stay last, as it replaces the title and badge of a legacy project that is gone. The
  // buttons of such a row still follow `isLegacy`.
  if (!exists) {
    style = {
      ...style,
      title: localise('project-row.missing.title', 'This project is no longer where it was'),
      titleColor: getTextColorFromIntent('dim', theme),
      badgeIcon: 'vki-notfound',
      badgeColor: theme.otherColor('danger'),
    };
  }
  return style;
}

const kIconSize = 40;
const kBadgeSize = 16;

const ProjectRowText = ({
  path,
  status,
  iconColor,
  titleColor,
  subtitleColor,
  badgeIcon,
  badgeColor,
}: Omit<RowStyle, 'title'> & { path: Path; status: ProjectStatus }) => {
  const theme = useTheme();
  const name = getProjectNameFromPath(path);
  const place = getProjectPathDisplayText(path, status);
  // Only the icon gets its fallback here; undefined title and subtitle colours are passed on and
  // left to StyledText.
  const color = iconColor ?? getTextColorFromIntent('extradim', theme);
  // The icon column neither grows nor shrinks from its 48px, so names line up with or without a
  // badge. Both texts are kept to a single line, and `title` gives the full one on hover.
  return (
    <>
      <ListCell cellStyle={getListGenericCellStyle({ flex: '0 0 48px', hAlign: 'center', padding: '0' })}>
        {badgeIcon ? (
          <IconWithBadge
            mainIconId="vki-project-icon"
            mainIconSize={kIconSize}
            mainIconColor={color}
            badge={{ badgeIconId: badgeIcon, badgeColor, badgeSize: kBadgeSize }}
          />
        ) : (
          <Icon iconId="vki-project-icon" size={kIconSize} color={color} />
        )}
      </ListCell>
      <ListCell
        cellStyle={getListGenericCellStyle({ flexDirection: 'column', flex: '10', vAlign: 'center', padding: '0 4px' })}
      >
        <Line
          styleName="Subtitle"
          title={name}
          overrides={{ relativeSize: 2, forceSingleLine: true, customColor: titleColor, spaceAfter: 6 }}
        >
          {name}
        </Line>
        <Line
          styleName="ParagraphSmall"
          title={place}
          overrides={{ intent: 'dim', forceSingleLine: true, customColor: subtitleColor, spaceBefore: 0 }}
        >
          {place}
        </Line>
      </ListCell>
    </>
  );
};

type RowButtonsProps = ProjectRowProps & { status: ProjectStatus };

const RowButtons = observer(function RowButtons(props: RowButtonsProps) {
  const { model, path, status } = props;
  // A legacy project gets the upgrade button alone, without those that open it or show its folder,
  // and without the storage warning.
  if (status.isLegacy) return <UpgradeButton {...props} />;
  // The drive matters only for a project that is there. NotFoundPopover sits next to the open
  // button here and next to the upgrade button in a legacy row, so either kind can show it.
  return (
    <>
      {status.exists && <StorageWarning {...props} />}
      <ListButtonCell
        content={
          <ListButton
            icon="vki-search"
            title={localise('project-row.show-location', 'Show the project in its folder')}
            onClick={() => void model.showProjectLocation(path)}
          />
        }
      />
      <ListButtonCell
        content={
          <Anchor>
            <ListButton
              icon="vki-jump-arrow"
              intent="info"
              contentColor={getTextColorFromIntent('info')}
              title={localise('project-row.open', 'Open this project')}
              onClick={() => void model.openSelectedProject(path)}
            />
            <NotFoundPopover {...props} />
          </Anchor>
        }
      />
    </>
  );
});

const StorageWarning = observer(function StorageWarning({ model, path, status: { driveType } }: RowButtonsProps) {
  // Any other drive type gets the button, and the type then decides the messages in the popover.
  if (driveType === DriveType.kInternalDrive) return null;
  const key = 'storage-warning-popover';
  // Whether the popover is open is kept in the model by path and kind, not in the component: the
  // click only tells the model, and the observer renders the result. This cell asks to be seen
  // without hovering.
  return (
    <ListButtonCell
      onlyShowButtonsOnHover={false}
      content={
        <Anchor>
          <PrimaryActionButton
            size="small"
            intent="destructive"
            icon="vki-warning"
            showDownArrow
            text={localise(`${key}.button.text`, 'External storage')}
            title={localise(`${key}.button.title`, 'External storage detected')}
            onClick={() => model.showPopover(path, TDisplayedPopover.kStorageWarning)}
          />
          {model.isDisplayed(path, TDisplayedPopover.kStorageWarning) && (
            <PopoverWithOptions
              id="storage-warning"
              title={localise(`${key}.title`, 'External storage detected')}
              messages={generateWarningMessages(driveType)}
              appearFrom="top"
              width={300}
              showCloseButton
              onClose={() => model.closePopover()}
            />
          )}
        </Anchor>
      }
    />
  );
});

const UpgradeButton = observer(function UpgradeButton(props: RowButtonsProps) {
  const { model, path } = props;
  // The click does the same as a double click on the row. The popover's main button moves and
  // opens the project in one call, whose promise is not waited for.
  return (
    <ListButtonCell
      onlyShowButtonsOnHover={false}
      content={
        <Anchor>
          <ListButton
            icon="vki-info-circle"
            intent="info"
            contentColor={getTextColorFromIntent('info')}
            title={localise('project-row.upgrade', 'What to do with this project')}
            onClick={() => model.openUpgradeProjectDialog(path)}
          />
          <NotFoundPopover {...props} />
          {model.isDisplayed(path, TDisplayedPopover.kUpgradeProject) && (
            <RowPopover
              {...props}
              id="upgrade-project"
              title="Upgrade your project"
              message={localise(
                'project-row.upgrade.message',
                'The project moves to your projects folder. Nothing in it changes.',
              )}
              mainButton={
                <PrimaryActionButton
                  size="small"
                  text={localise('project-row.upgrade.button', 'Upgrade')}
                  onClick={() => void model.moveAndOpenProject(path)}
                />
              }
            />
          )}
        </Anchor>
      }
    />
  );
});

const NotFoundPopover = observer(function NotFoundPopover(props: RowButtonsProps) {
  // Depends on the model, not on `status.exists`: a missing project has its badge in any case, but
  // this popover only while the model displays it for this path.
  if (!props.model.isDisplayed(props.path, TDisplayedPopover.kProjectNotFound)) return null;
  return (
    <RowPopover
      {...props}
      id="project-not-found"
      title="Cannot locate project"
      message={localise(
        'project-row.not-found.message',
        'It may have been moved, renamed or deleted, or its drive may not be connected. Forget only takes it off this list.',
      )}
    />
  );
});

interface RowPopoverProps extends ProjectRowProps {
  id: string;
  title: string;
  message: string;
  mainButton?: ReactNode;
}

/**
 * Cancel and closing do the same. Forget and the main button leave the closing to the model, as
 * nothing here does it after them.
 */
const RowPopover = ({ model, path, id, title, message, mainButton }: RowPopoverProps) => (
  <PopoverWithOptions
    id={id}
    title={title}
    messages={[message]}
    appearFrom="top right"
    width={300}
    onClose={() => model.closePopover()}
    buttons={
      <>
        <SecondaryActionButton
          size="small"
          intent="destructive"
          text={localise('project-row.forget', 'Forget')}
          onClick={() => void model.forgetProject(path)}
        />
        <SecondaryActionButton size="small" text={kCommonTxtCancel} onClick={() => model.closePopover()} />
        {mainButton}
      </>
    }
  />
);

/**
 * Without `user-select: none` a double click would also select the text under the pointer.
 */
const Row = styled(ListRow)`
  gap: 8px;
  padding: 0 12px 0 8px;
  user-select: none;
`;

/**
 * Keeps a long name or path within the width of the cell.
 */
const Line = styled(StyledText)`
  max-width: 100%;
`;

const Anchor = styled.span`
  display: inline-flex;
`;
