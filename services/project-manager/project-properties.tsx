/** The tab of the sidebar in which the project is named, and that says where it lies. */
import { RenameProjectAction } from 'app/projects/rename-project-action';
import { FieldRefusal, RefusableValue } from 'libs/components/field-refusal';
import { FocusInput } from 'libs/components/focus-input';
import { Row, RowLabel, Rows, RowValue } from 'libs/components/forms/form-rows';
import { StandardButton } from 'libs/components/standard-buttons';
import { StyledText } from 'libs/components/text/styled-text';
import { localise } from 'libs/localisation/localise';
import { handleErrorAsync } from 'libs/varn-errors/handle-error';
import { getProject } from 'libs/varn-project/project-access';
import { queryFullProject } from 'libs/varn-project/project-interfaces';
import { ProjectPathInfo } from 'libs/varn-projects/project-path';
import { observer } from 'mobx-react-lite';
import { Fragment, useId, useState } from 'react';
import { getFullProjectManager } from 'services/project-access/project-manager';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';
import { kProjectPanelTitle } from './project-manager-menu';
import { getErrorInfo, type RenameErrorInfo, validateNewProjectName } from './project-name';
import { StorageWarning } from './storage-warning';

/** Lines end behind a folder, and in the middle of a name only when it is longer than a line. */
const withBreaks = (path: string) =>
  [...path.matchAll(/[^\\/]*[\\/]|[^\\/]+$/g)].map(({ 0: folder, index: start }) => (
    <Fragment key={start}>
      {folder}
      <wbr />
    </Fragment>
  ));

export const ProjectProperties = observer(function ProjectProperties() {
  const project = queryFullProject(getProject());
  if (!project) return null;
  const { path, driveType } = project;
  const { folderPath } = new ProjectPathInfo(path);
  return (
    <Rows as="section" aria-label={kProjectPanelTitle}>
      <ProjectName path={path} />
      <Row topAlign>
        <RowLabel>{localise('project-properties.location', 'Location')}</RowLabel>
        <RowValue style={{ lineHeight: 1.4 }}>{withBreaks(folderPath)}</RowValue>
      </Row>
      <Row>
        <RowLabel />
        <StandardButton
          icon="vki-search"
          text={localise('project-properties.show-location', 'Show in folder')}
          title={localise('project-properties.show-location.title', 'Show the project file in its folder')}
          onClick={() => void handleErrorAsync(() => getHost().reveal(path))}
        />
      </Row>
      <StorageWarning driveType={driveType} />
    </Rows>
  );
});

const ProjectName = observer(function ProjectName({ path }: { path: Path }) {
  const fieldId = useId();
  const [refusal, setRefusal] = useState<string>();
  const [error, setError] = useState<RenameErrorInfo>();
  const { projectName } = new ProjectPathInfo(path);
  const manager = getFullProjectManager();
  const isIdle = manager !== undefined && !manager.projectBusy && !manager.projectSampling;

  const check = (name: string) => {
    setError(undefined);
    const validation = validateNewProjectName(path, name);
    setRefusal(validation.valid ? undefined : validation.reason);
    return validation.valid;
  };
  const rename = async (name: string) => {
    if (!manager || !check(name)) return;
    try {
      await new RenameProjectAction(manager, name).do();
    } catch (failure) {
      setError(getErrorInfo(failure));
    }
  };

  return (
    <>
      <Row>
        <RowLabel htmlFor={fieldId}>{localise('project-properties.name', 'Name')}</RowLabel>
        <RefusableValue>
          <FocusInput
            id={fieldId}
            ariaLabel={localise('project-properties.name.label', 'Project name')}
            initialValue={projectName}
            isInvalid={refusal !== undefined}
            isDisabled={!isIdle}
            title={isIdle ? undefined : localise('project-properties.name.busy', 'The project is in use')}
            onValueChanged={check}
            onLostFocus={() => {
              // A name that was refused goes with the text in the field.
              setRefusal(undefined);
              return refusal !== undefined;
            }}
            onValueCommitted={name => void rename(name)}
          />
          <FieldRefusal message={refusal} />
        </RefusableValue>
      </Row>
      {error && (
        <div role="alert">
          <StyledText styleName="WarningTitle" overrides={{ lineHeightInEm: 1.4 }}>
            {error.title}
          </StyledText>
          <StyledText styleName="WarningMessage" overrides={{ lineHeightInEm: 1.4 }}>
            {error.message}
          </StyledText>
        </div>
      )}
    </>
  );
});
