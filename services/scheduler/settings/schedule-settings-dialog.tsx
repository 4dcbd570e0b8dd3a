/**
 * The dialog in which a schedule is set up and switched on. What is changed in it can be undone step by step while it is open,
 * and as a whole afterwards.
 */
import { PrimaryActionButton } from 'libs/components/action-buttons';
import { StyledRadioButton } from 'libs/components/forms/styled-radio-button';
import { ModalType } from 'libs/components/hoc/modal-size';
import { withModal } from 'libs/components/hoc/with-modal';
import { WarningPopup } from 'libs/components/indicators/warning-popup';
import { ModalContentArea, ModalFooterBar, ModalTitleBar, ModalWrapper } from 'libs/components/modal-layout';
import { RecordingSelector } from 'libs/components/recording-selector';
import { UILabel } from 'libs/components/text/label';
import { Text } from 'libs/components/text/text';
import { SneezeGuard, UIColumn, UIContainer, UILineSeparator } from 'libs/components/ui-layout';
import { kCommonTxtDisable, kCommonTxtEnable } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { ModalUndoHistory } from 'libs/undohistory/modal-undo-history';
import { getProject } from 'libs/varn-project/project-access';
import { getShownRecording } from 'libs/varn-recordings/active-recording';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import styled, { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useMemo, useState } from 'react';
import { getSchedulerModel } from '../scheduler-interfaces';
import type { SchedulerModel } from '../scheduler-model';
import { describeEnableWarning, type EnableWarning, findDoubts } from './enable-warnings';
import { RecurringIntervalSettings, SingleInterval } from './interval-sections';
import { SchedulerCompositeAction } from './scheduler-composite-action';
import type { SchedulerMode } from './scheduler-state';

const kTitle = localise('scheduler-modal.title', 'Schedule recordings');

interface Props {
  model: SchedulerModel;
}

/**
 * Does nothing when the open project has no scheduler model. The modal constant is defined further
 * down, which works because this body runs after the module has been evaluated.
 */
export function showSchedulerSettings(): void {
  const model = getSchedulerModel(getProject());
  if (!model) return;
  getAppModalAccess().setActiveModal(model, ScheduleSettingModal, {
    blockMouseEvents: true,
    isModal: () => true,
    showCloseButton: false,
    useStrongSneezeguard: true,
  });
}

/** Answers what ends it. */
export function beginEditing(model: SchedulerModel): () => void {
  // Taken before the source is switched below, so that the action made at the end can also go back
  // to the former source.
  const original = model.getStateSnapshot();
  const activeId = getShownRecording(getProject())?.id;
  // The source follows what the user is looking at. That is not for the dialog's own undo to take back.
  const changesSource =
    !model.sampler.state.enabled && activeId !== undefined && activeId !== model.state.sourceRecordingId;
  // Set straight on the model and before the history starts. Through uaSetSourceRecordingId after
  // the start, it would become a step that can be undone in the dialog.
  if (changesSource) model.setSourceRecordingId(activeId);

  // Turns the steps taken in the dialog into one action. It gives undefined when the project was
  // closed or replaced in the meantime, or when nothing changed. A switched source counts as a
  // change although it is not among the actions: with no actions and changesSource true, a
  // composite action is still made.
  const history = new ModalUndoHistory(({ actions }) => {
    const project = getProject();
    if (!project || project !== model.project || (actions.length === 0 && !changesSource)) return undefined;
    // The new state is read when this callback runs, not when editing begins, so it includes what
    // was changed in between.
    const inputs = { originalState: original, newState: model.getStateSnapshot() };
    return new SchedulerCompositeAction({ project, inputs });
  });
  history.start();
  return () => void history.commit();
}

/**
 * Editing lasts as long as this component is mounted with the same model: the effect begins it and
 * the cleanup ends it. Closing therefore needs no save step of its own; dismissing the modal is
 * enough.
 */
export const ScheduleSettingsContent = observer(function ScheduleSettingsContent({ model }: Props) {
  useEffect(() => {
    const endEditing = beginEditing(model);
    // Fields hand over what was typed last when they go, which is after this.
    return () => queueMicrotask(endEditing);
  }, [model]);
  const theme = useTheme();
  // While the schedule is enabled, the guard covers the source and the times. The footer stays
  // outside it, so that the schedule can still be disabled.
  const { enabled } = model.sampler.state;
  return (
    <ModalWrapper>
      <ModalTitleBar
        iconId="vki-schedule"
        title={kTitle}
        onCloseButtonClick={() => getAppModalAccess().dismissActiveModal()}
      />
      <ModalContentArea backgroundColor={theme.backgroundColor(2)}>
        <Guarded disabled={enabled}>
          <SourceSettingsSection model={model} />
          <UILineSeparator />
          <IntervalOptionsRow model={model} />
        </Guarded>
      </ModalContentArea>
      <ModalFooter model={model} />
    </ModalWrapper>
  );
});

const SourceSettingsSection = observer(function SourceSettingsSection({ model }: Props) {
  const { sourceRecordingId } = model.state;
  return (
    <Section>
      <UILabel width="120px" verticalAlignment="top">
        {localise('scheduler-modal.UILabel.source-recording', 'Source recording')}
      </UILabel>
      <UIColumn>
        <Text>
          {localise(
            'source-settings-section-help.text',
            'The scheduler uses sampling, device, and signal settings from the source recording to create new recording files.',
          )}
        </Text>
        <RecordingSelector
          selection="single"
          heading={localise('recording-selector-content.title', 'Set source recording')}
          subheading={localise(
            'recording-selector-content.introText',
            'Select an existing recording file to be used as a source recording for this schedule.',
          )}
          selectedRecordingId={sourceRecordingId}
          disabled={model.sampler.state.enabled}
          onSelected={id => {
            // Anything but a single id is ignored and leaves the source as it was.
            if (typeof id === 'string') model.state.uaSetSourceRecordingId(id);
          }}
        />
        {sourceRecordingId && (
          <Text intent="muted" relativeSize={-1}>
            {localise(
              'source-settings-section-change.warning',
              'Note: This will update each time the schedule creates a new recording file.',
            )}
          </Text>
        )}
      </UIColumn>
    </Section>
  );
});

const IntervalOptionsRow = observer(function IntervalOptionsRow({ model }: Props) {
  const { sampler, state, singleInterval, recurringInterval } = model;
  const { blocks } = sampler.state;
  // A schedule that runs keeps its moments when the computer gets another time zone.
  const [recurring, single] = useMemo(() => {
    // The blocks belong to the chosen mode, so that model alone is rebuilt from them. With blocks
    // present and mode 'single', the single section shows singleInterval.asOf(blocks), while the
    // recurring one shows the model being edited. Without blocks both show the edited models. The
    // memo keeps the rebuilt model the same object between renders until one of the inputs
    // changes.
    const isSingle = state.mode === 'single';
    return [
      blocks && !isSingle ? recurringInterval.asOf(blocks) : recurringInterval,
      blocks && isSingle ? singleInterval.asOf(blocks) : singleInterval,
    ];
  }, [blocks, state.mode, recurringInterval, singleInterval]);
  const shared = { model, disabled: sampler.state.enabled };
  return (
    <Section>
      <UILabel width="120px" verticalAlignment="top">
        {localise('scheduler-modal.UILabel.recording-times', 'Recording times')}
      </UILabel>
      <UIColumn>
        <SingleOrRecurringRadioButton {...shared} kind="recurring" ariaLabel="recurring schedule radio button">
          <RecurringIntervalSettings model={recurring} sampler={sampler} state={state} />
        </SingleOrRecurringRadioButton>
        <UILineSeparator />
        <SingleOrRecurringRadioButton {...shared} kind="single" ariaLabel="single schedule radio button">
          <SingleInterval model={single} sampler={sampler} state={state} />
        </SingleOrRecurringRadioButton>
      </UIColumn>
    </Section>
  );
});

interface RadioProps extends Props {
  kind: SchedulerMode;
  ariaLabel: string;
  disabled?: boolean;
  children: ReactNode;
}

/**
 * Picking a kind goes through uaSetSchedulerMode, so it is an edit like those of the fields. The
 * mode decides both the check mark and the container: with mode 'recurring', the single button is
 * unchecked and the settings under it are disabled.
 */
const SingleOrRecurringRadioButton = observer(function SingleOrRecurringRadioButton({
  model,
  kind,
  ariaLabel,
  disabled = false,
  children,
}: RadioProps) {
  // Ties the label to its radio button, for example 'single-or-recurring-single'. The kind keeps
  // the two ids apart.
  const id = `single-or-recurring-${kind}`;
  const { state } = model;
  return (
    <Choice>
      <StyledRadioButton
        id={id}
        radioGroup="SingleOrRecurring"
        value={kind}
        aria-label={ariaLabel}
        checked={state.mode === kind}
        disabled={disabled}
        onChange={() => state.uaSetSchedulerMode(kind)}
      />
      <UIColumn>
        <UILabel htmlFor={id} disabled={disabled} intent="standard" weight="semibold" verticalAlignment="top">
          {kind === 'single'
            ? localise('scheduler-modal.render.single', 'Single interval')
            : localise('scheduler-modal.render.recurring', 'Recurring')}
        </UILabel>
        <UIContainer disabled={state.mode !== kind}>{children}</UIContainer>
      </UIColumn>
    </Choice>
  );
});

const ModalFooter = observer(function ModalFooter({ model }: Props) {
  const [warning, setWarning] = useState<EnableWarning>();
  const { sampler, state, isErrorVisible } = model;
  const { enabled } = sampler.state;

  // Called by press when there is nothing to warn about, and handed to describeEnableWarning for
  // use with the popup. The run is not awaited, so the dialog closes at once.
  const enable = () => {
    void sampler.runScheduler();
    getAppModalAccess().dismissActiveModal();
  };
  // Switching off needs no checks and leaves the dialog open, so the settings can be edited
  // afterwards. Switching on first asks the devices, then either shows one warning or enables.
  const press = async () => {
    if (enabled) {
      sampler.disableScheduler();
      return;
    }
    const deviceManager = sampler.sourceRecording?.deviceManager;
    // Without a source recording or a device manager this is undefined, which the check below
    // treats like an unavailable device.
    const isAvailable = await deviceManager?.querySamplingAvailable(true);
    // Read after the await, so that a change made while the devices were being asked is taken into
    // account.
    const { mode, showSleepWarning } = state;
    const { start } = mode === 'single' ? model.singleInterval : model.recurringInterval;
    const missing = deviceManager?.missingDevices.map(({ displayName }) => displayName) ?? [];
    const doubts = findDoubts(start, missing);
    // One warning is shown at a time, in this order. With the device unavailable and one device
    // missing, 'device' is set and the doubts are not mentioned. The sleep warning has its turn
    // when there are no doubts and showSleepWarning is still set.
    if (!isAvailable || deviceManager?.isSampling) setWarning({ type: 'device' });
    else if (doubts.length > 0) setWarning({ type: 'doubts', doubts });
    else if (showSleepWarning) setWarning({ type: 'sleep' });
    else enable();
  };

  const title = () => {
    if (enabled) return localise('scheduler-modal.disable.title', 'Disable the schedule');
    if (isErrorVisible) return localise('scheduler-modal.errors.title', 'The settings of the schedule have errors');
    return localise('scheduler-modal.enable.title', 'Enable the schedule');
  };
  return (
    <ModalFooterBar>
      {enabled && (
        <Text intent="muted">
          {localise('scheduler-modal.editing-disabled', 'Disable the schedule to change its settings.')}
        </Text>
      )}
      <Space />
      <Anchor>
        <PrimaryActionButton
          text={enabled ? kCommonTxtDisable : kCommonTxtEnable}
          aria-label="Toggle enable button"
          title={title()}
          disabled={isErrorVisible}
          onClick={() => void press()}
        />
        {warning && (
          <WarningPopup
            {...describeEnableWarning(warning, state, enable)}
            showMessage
            showArrow={false}
            appearFrom="bottom right"
            onMessageDismissed={() => setWarning(undefined)}
          />
        )}
      </Anchor>
    </ModalFooterBar>
  );
});

/**
 * Wrapped once for the module. Wrapping during a render would give React a new component type each
 * time, and it would mount the content anew and so end the editing.
 */
const ScheduleSettingModal = withModal(undefined, { type: ModalType.Centered, width: 920, height: 700 })(
  ScheduleSettingsContent,
);

const Guarded = styled(SneezeGuard)`
  align-self: stretch;
`;

const Section = styled.div`
  display: grid;
  grid-template-columns: 120px minmax(0, 1fr);
  gap: 12px;
`;

const Choice = styled.div`
  display: grid;
  grid-template-columns: auto minmax(0, 1fr);
  gap: 8px;

  > input {
    margin-top: 2px;
  }
`;

const Space = styled.span`
  flex: 1;
`;

/**
 * Positioned, so that an absolutely placed child is laid out from the button rather than from the
 * footer.
 */
const Anchor = styled.span`
  position: relative;
  display: inline-flex;
`;
