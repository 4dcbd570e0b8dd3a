/** Follows an export from its start until the user has seen its outcome. */
import type { ColorKey } from 'app/theme/theme-interfaces';
import { localise } from 'libs/localisation/localise';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { kAppModalHeadingId } from 'libs/varn-state/components/app-modal-access';
import styled, { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { CircularProgressView } from '../circular-progress-view';
import { Icon } from '../icon';
import { getIconAddress } from '../icon-drawing';
import { OpenFileButton } from '../open-file-button';
import { StandardButton } from '../standard-buttons';
import { StyledText } from '../text/styled-text';
import { type ExportTask, ExportTypes, type ExportViewModel, removeExportTask } from './export-view-model';

const kIconSize = 77;
const kIconHeight = 81;

interface TextsOfType {
  running: string;
  /**
   * Takes the extension without its dot.
   */
  complete: (extension: string) => string;
  error: string;
  /** Of the file. */
  icon: string;
}

/**
 * As a `Record` over the enum, it does not compile if an export type lacks its texts.
 */
const textsByType: Readonly<Record<ExportTypes, TextsOfType>> = {
  [ExportTypes.kExportProject]: {
    running: 'The project and its recordings are being written to one file.',
    // With `zip` this ends in "was saved as a .zip file."; with an empty extension the middle part
    // falls away and it reads "The project was saved."
    complete: extension => `The project was saved${extension && ` as a .${extension} file`}.`,
    error: 'The project could not be exported.',
    icon: 'project-icon',
  },
  [ExportTypes.kExportSelection]: {
    running: 'The data is being written to a file.',
    complete: extension => `The data was saved${extension && ` as a .${extension} file`}.`,
    error: 'The data could not be exported.',
    icon: 'export-generic',
  },
  [ExportTypes.kExportAllRegions]: {
    running: 'The regions of all recordings are being written to a file.',
    complete: extension => `The regions of all recordings were saved${extension && ` as a .${extension} file`}.`,
    error: 'The regions could not be exported.',
    icon: 'export-generic',
  },
};

/** "loading", or the name of an icon and, but for the tick, of its colour. */
export const getIcon = (kind: string): ReactNode => <StatusIcon kind={kind} />;

/**
 * A component of its own because it needs the theme through a hook, while `getIcon` is a plain
 * function that can be called anywhere, even within a `switch`.
 */
function StatusIcon({ kind }: { kind: string }) {
  const theme = useTheme();
  const isLoading = kind === 'loading';
  // The tick is drawn in the colour `success`. Any other kind, such as `warning`, names both the
  // icon and the colour; the cast hides from the compiler a kind that is no colour key. The
  // loading indicator is given no colour.
  const color = isLoading ? undefined : theme.otherColor(kind === 'tick' ? 'success' : (kind as ColorKey));
  return (
    <Icon
      iconId={isLoading ? 'vki-loading-indicator vki-spin' : `vki-${kind}`}
      size={kIconSize}
      color={color}
      style={{ height: kIconHeight, alignItems: 'center' }}
    />
  );
}

/**
 * What differs between the states of an export; `ExportProgress` lays it out the same way for all
 * of them.
 */
interface Content {
  status: ReactNode;
  title: string;
  details?: string;
  below?: ReactNode;
  isCentered?: boolean;
}

/**
 * Reads the task's state, progress and error while `ExportProgress` renders, which is how MobX
 * knows to redraw when they change. It must therefore be called during that render and its result
 * not be kept. The `switch` has no default, so a new state needs its own case here.
 */
function contentOf(model: ExportViewModel): Content {
  const { exportTask, projectName, exportExt, exportType, signalsWithoutData } = model;
  const texts = textsByType[exportType];
  // Used by the two states that can leave the user with a problem to read about, `error` and
  // `failed cancel`. Without a message nothing is drawn.
  const error = exportTask.error && <StyledText styleName="Paragraph">{exportTask.error}</StyledText>;
  switch (exportTask.state) {
    // The task counts from 0 to 1 and the circle is given percent, so 0.42 becomes 42. No-break
    // spaces keep several spaces in a name from being drawn as one, and also keep the name from
    // wrapping at them.
    case 'running':
      return {
        status: <CircularProgressView progress={exportTask.progress * 100} size={78} labelPosition="center" />,
        title: `Please wait, exporting ${projectName.replaceAll(' ', '\u00a0')}`,
        details: texts.running,
        isCentered: true,
      };
    // Not centred, unlike most other states, as the exported file and perhaps a list of signals
    // follow below. Names in that list are joined by commas, and an empty list draws no paragraph.
    case 'complete':
      return {
        status: getIcon('tick'),
        title: 'Export complete',
        details: texts.complete(exportExt),
        below: (
          <>
            {signalsWithoutData.length > 0 && (
              <StyledText styleName="Paragraph" overrides={{ alignment: 'center' }}>
                {localise(
                  'export-progress.without-data',
                  'Without values, since their calculation has failed: ${0}',
                  signalsWithoutData.join(', '),
                )}
              </StyledText>
            )}
            <ExportedFile model={model} icon={texts.icon} />
          </>
        ),
      };
    case 'error':
      return {
        status: getIcon('warning'),
        title: 'Export error',
        details: texts.error,
        below: error,
        isCentered: true,
      };
    // The drive may take its time. Nobody has to wait for it here.
    case 'cancelling':
      return {
        status: getIcon('loading'),
        title: localise('export-progress.cancelling', 'Cancelling…'),
        isCentered: true,
      };
    case 'cancelled':
      return { status: getIcon('warning'), title: 'Export cancelled', isCentered: true };
    case 'failed cancel':
      return {
        status: getIcon('warning'),
        title: 'Export failed to cancel',
        details: 'There may be some files remaining on disk that could not be cleaned up.',
        below: error,
      };
  }
}

/**
 * Cancel is offered only while the export runs; every other state, `cancelling` included, offers
 * Continue. Continue has a key of its own, so React mounts a new button instead of reusing Cancel,
 * and `autoFocus` takes effect. A click on Cancel changes nothing here by itself: the view follows
 * once the task's state changes.
 */
export const ExportProgress = observer(function ExportProgress({ model }: { model: ExportViewModel }) {
  const { status, title, details, below, isCentered } = contentOf(model);
  const { exportTask } = model;
  return (
    <Column style={isCentered ? { justifyContent: 'center', paddingBottom: 20 } : undefined}>
      {status}
      <StyledText
        styleName="Title3"
        id={kAppModalHeadingId}
        title={title}
        role="status"
        overrides={{ spaceBefore: 14, lineHeightInEm: 1.3 }}
      >
        {title}
      </StyledText>
      {details && (
        <StyledText styleName="Paragraph" overrides={{ alignment: 'center' }}>
          {details}
        </StyledText>
      )}
      {below}
      <Buttons>
        {exportTask.state === 'running' ? (
          <StandardButton text="Cancel" title="Cancel" onClick={() => exportTask.tryCancel()} />
        ) : (
          <StandardButton
            key="continue"
            autoFocus
            text="Continue"
            title="Continue with the current project"
            aria-label="Continue with the current project"
            onClick={() => leave(exportTask)}
          />
        )}
      </Buttons>
    </Column>
  );
});

/**
 * Hands the task to the remover set by `setExportTaskRemover`, which does nothing until one is
 * set, and then closes whichever modal is active.
 */
function leave(task: ExportTask): void {
  removeExportTask(task);
  getAppModalAccess().dismissActiveModal();
}

/**
 * The click works in two steps: `onClick()` asks the task for its action, and the second call runs
 * it. The task is asked at the time of the click, and if it answers undefined nothing happens.
 */
function ExportedFile({ model, icon }: { model: ExportViewModel; icon: string }) {
  const theme = useTheme();
  return (
    <OpenFileButton
      filePath={model.exportToPath}
      icon={getIconAddress(icon, theme.uiColor(9))}
      title="Open project location"
      ariaLabel="Open project location"
      onClick={() => model.exportTask.onClick()?.()}
    />
  );
}

/** The application modal of an export. It has no other way out than its buttons. */
export const ExportModal = ({ model }: { model: ExportViewModel }) => (
  <Box>
    <ExportProgress model={model} />
  </Box>
);

/**
 * The size is fixed, so the modal does not jump as the texts change from state to state.
 */
const Box = styled.div`
  display: flex;
  box-sizing: border-box;
  width: 440px;
  height: 340px;
  padding: 24px;
`;

/**
 * `min-width: 0` lets the column become narrower than its content, so a long title without break
 * points cannot widen it.
 */
const Column = styled.div`
  display: flex;
  flex: 1;
  flex-direction: column;
  align-items: center;
  min-width: 0;
`;

const Buttons = styled.div`
  display: flex;
  justify-content: center;
  margin-top: 18px;
`;
