/** The stages of a protocol: which one is played, and making, naming and deleting them. */
import { DropdownCheckboxMenuItem } from 'libs/components/dropdown-menu/menu-item';
import { Glyph } from 'libs/components/glyph';
import {
  HierarchicalSelectMenu,
  HierarchicalSelectRootMenu,
  HierarchicalSelectTrigger,
} from 'libs/components/hierarchical-select';
import { InLineHelpText, InLineHelpTitle, InlineHelp } from 'libs/components/inline-help';
import { PopoverTrigger } from 'libs/components/popover/popover-trigger';
import { StandardButton } from 'libs/components/standard-buttons';
import { Text } from 'libs/components/text/text';
import {
  WarningPopover,
  WarningPopoverBody,
  WarningPopoverButton,
  WarningPopoverButtons,
  WarningPopoverContent,
  WarningPopoverDescription,
} from 'libs/components/warning-popover';
import { WarningTooltipTriggerIcon } from 'libs/components/warning-tooltip';
import { kCommonTxtDelete } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import styled, { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import type { StimulatorProtocol } from '../stimulator-protocol';
import { localisedStageErrorMessages, namesAreEqual } from '../util/stimulator-types-and-utilities';
import { ButtonWithPopover, NamePopoverBody } from './name-popover';

interface StageProps {
  protocol: StimulatorProtocol;
}

/**
 * The sampling state goes to the delete button alone: stages can be selected, renamed and added
 * here while a recording samples. The two name popovers hand their body a close function, which
 * the body calls itself when its work is done.
 */
export const EditorHeader = observer(function EditorHeader({
  protocol,
  recordingIsSampling,
}: StageProps & { recordingIsSampling: boolean }) {
  const rename = localise('stimulator-stages.rename.title', 'Rename stage');
  const create = localise('stimulator-stages.new.title', 'New stage');
  return (
    <Row>
      <ProtocolStageDropdown protocol={protocol} />
      <ButtonWithPopover
        icon="vki-edit"
        title={rename}
        header={rename}
        content={close => <RenameStagePopoverBody protocol={protocol} closePopover={close} />}
      />
      <ButtonWithPopover
        icon="vki-add"
        title={create}
        header={create}
        content={close => <NewStagePopoverBody protocol={protocol} closePopover={close} />}
      />
      <DeleteStageButton protocol={protocol} recordingIsSampling={recordingIsSampling} />
      <Right>
        <InlineHelp title={localise('waveform-editor.stage-help', 'View help on stimulator stages')}>
          <StageHelpContent />
        </InlineHelp>
      </Right>
    </Row>
  );
});

/**
 * Reads the stages, the active one and the faulty ones while rendering, so as an observer it
 * follows changes made elsewhere, such as a stage chosen in another view.
 */
export const ProtocolStageDropdown = observer(function ProtocolStageDropdown({ protocol }: StageProps) {
  const { activeStage, stagesContainingErrors: faulty } = protocol;
  // Choosing the stage that is already active does nothing, so a click on the checked item does
  // not select it a second time. The ids are compared, and the promise of the selection is not
  // awaited.
  const select = (index: number) => {
    if (protocol.activeStage.id !== protocol.stages[index]?.id) void protocol.uaSelectActiveStage(index);
  };
  // With no faulty stage this yields the plural text, which does no harm because the tooltip is
  // then told not to show. With one faulty stage, its name follows the singular sentence; with
  // two, both names follow the plural one.
  const message =
    faulty.length === 1
      ? localise('stimulator-stages.error.one', 'This stage cannot be played as it is:')
      : localise('stimulator-stages.error.several', 'These stages cannot be played as they are:');
  return (
    <HierarchicalSelectMenu>
      <HierarchicalSelectTrigger
        displayValue={activeStage.name}
        relativeFontSize={-1}
        ariaLabel={localise('stimulator-stages.select', 'Select Stage')}
        warningTooltip={{
          show: faulty.length > 0,
          titleText: localise('stimulator.protocol-configuration.inactive-stage-error.title', 'Error'),
          messageContent: [
            message,
            ...faulty,
            localise('stimulator-stages.error.footer', 'Check its waveform and the values that are marked.'),
          ],
        }}
      />
      <HierarchicalSelectRootMenu>
        {protocol.stages.map((stage, index) => (
          <DropdownCheckboxMenuItem
            key={stage.id}
            label={stage.name}
            checked={stage === activeStage}
            relativeFontSize={-1}
            rightContent={stage.containsError ? <WarningTooltipTriggerIcon isTabStop={false} /> : undefined}
            onClick={() => select(index)}
          />
        ))}
      </HierarchicalSelectRootMenu>
    </HierarchicalSelectMenu>
  );
});

interface PopoverBodyProps extends StageProps {
  closePopover(): void;
}

/**
 * Gives undefined for a name that can be used, and otherwise the translated reason. Just a name
 * that is already taken is marked to be shown; the other errors carry their reason with isShown
 * false.
 */
const checkStageName = (protocol: StimulatorProtocol, name: string) => {
  const check = protocol.validatePotentialStageName(name);
  if (check.success) return undefined;
  return { reason: localisedStageErrorMessages[check.error], isShown: check.error === 'stageAlreadyExists' };
};

export const NewStagePopoverBody = ({ protocol, closePopover }: PopoverBodyProps) => (
  <NamePopoverBody
    commitText={localise('stimulator-stages.new.create', 'Create')}
    check={name => checkStageName(protocol, name)}
    commit={async name => {
      // The popover closes after the stage has been made. If making it fails, the line that closes
      // is not reached and the typed name is still there.
      await protocol.uaCreateStage(name);
      closePopover();
    }}
    close={closePopover}
  />
);

/** Another stage may be selected elsewhere meanwhile, which must not get the name. */
function useCloseWithStage({ activeStage: { name } }: StimulatorProtocol, close: () => void): string {
  // useState takes its argument at the first render and ignores it later, so this remains the name
  // at opening. Opened on "Rest", a switch to "Stim" makes the two differ and the effect closes
  // the popover. Names are compared, not ids, so a new name for the same stage closes it as well.
  const [stageName] = useState(name);
  useEffect(() => {
    if (name !== stageName) close();
  }, [name]);
  // The callers show this kept name rather than the current one, so their text does not change
  // under the user in the moment before closing.
  return stageName;
}

export const RenameStagePopoverBody = observer(function RenameStagePopoverBody({
  protocol,
  closePopover,
}: PopoverBodyProps) {
  // The hook reads the active stage's name during this render; without the observer around the
  // component, a switch made elsewhere would not render it again, and the effect would not run.
  const stageName = useCloseWithStage(protocol, closePopover);
  return (
    <NamePopoverBody
      initialName={stageName}
      commitText={localise('stimulator-stages.rename.apply', 'Rename')}
      check={name => (namesAreEqual(name.trim(), stageName) ? undefined : checkStageName(protocol, name))}
      commit={name => {
        // Two comparisons work together. A name that namesAreEqual takes for the present one skips
        // the check above, so a stage is not refused for its own name. This stricter one then
        // decides whether there is anything to set: "Rest" with blanks around it just closes,
        // while another spelling is passed on as typed.
        if (name.trim() !== stageName) protocol.activeStage.uaSetName(name);
        closePopover();
      }}
      close={closePopover}
    />
  );
});

export const DeleteStageButton = observer(function DeleteStageButton({
  protocol,
  recordingIsSampling,
}: StageProps & { recordingIsSampling: boolean }) {
  // The popover is controlled, so it closes when this state says so: by the button, by
  // onOpenChange, after the deletion, or on dismissal.
  const [open, setOpen] = useState(false);
  // Goes before sampling in the choice of the reason: with one stage left, the user reads that a
  // protocol needs it, even while a recording samples. A reason is also passed when the button is
  // enabled.
  const isLast = protocol.stages.length <= 1;
  const title = localise('stimulator-stages.delete.title', 'Delete stage');
  return (
    <WarningPopover placement="top" control={{ controlled: true, open, onOpenChange: setOpen }}>
      <PopoverTrigger asChild>
        <StandardButton
          icon="vki-trash"
          title={title}
          aria-label={title}
          onClick={() => setOpen(!open)}
          disabled={isLast || recordingIsSampling}
          disabledReason={
            isLast
              ? localise('stimulator-stages.delete.last', 'a protocol needs at least one stage')
              : localise('stimulator-stages.delete.sampling', 'stages cannot be deleted while sampling')
          }
        />
      </PopoverTrigger>
      <WarningPopoverContent initialFocus={1}>
        <DeleteStagePopoverBody
          protocol={protocol}
          onConfirm={async () => {
            // The deletion is awaited before closing, so a failure leaves the question open. If
            // the active stage's name changes on the way, the body has dismissed itself already,
            // and closing once more changes nothing.
            await protocol.uaDeleteSelectedStage();
            setOpen(false);
          }}
          onDismiss={() => setOpen(false)}
        />
      </WarningPopoverContent>
    </WarningPopover>
  );
});

/**
 * uaDeleteSelectedStage is not told which stage is meant; it goes by the selection. The question
 * names the stage selected when this body was mounted, so the body must go away when the selection
 * moves, or the user would confirm one name and lose another stage.
 */
const DeleteStagePopoverBody = observer(function DeleteStagePopoverBody({
  protocol,
  onConfirm,
  onDismiss,
}: StageProps & { onConfirm(): Promise<void>; onDismiss(): void }) {
  const stageName = useCloseWithStage(protocol, onDismiss);
  return (
    <WarningPopoverBody>
      <WarningPopoverDescription>
        {localise('delete-stage.warning.message', 'Are you sure you want to delete the stage "${0}"?', stageName)}
      </WarningPopoverDescription>
      <WarningPopoverButtons>
        <WarningPopoverButton onClick={() => void onConfirm()}>{kCommonTxtDelete}</WarningPopoverButton>
        <WarningPopoverButton onClick={onDismiss}>
          {localise('delete-stage.warning.cancel.text', 'Cancel')}
        </WarningPopoverButton>
      </WarningPopoverButtons>
    </WarningPopoverBody>
  );
});

export function StageHelpContent() {
  const theme = useTheme();
  // One style for both icons. The colour comes from the theme, so the content has to be rendered
  // inside a theme provider.
  const style = { fontSize: 23, color: theme.otherColor('accent') };
  return (
    <div>
      <InLineHelpTitle>{localise('waveform-editor-help.title.1', 'Protocol stages')}</InLineHelpTitle>
      <InLineHelpText>
        {localise(
          'waveform-editor-help.1',
          'Stages allow protocols to contain multiple waveform configurations. They can be used to deliver different types of stimulation throughout the recording session.',
        )}
      </InLineHelpText>
      <InLineHelpText>
        {localise('waveform-editor-help.2', 'Stages can be changed while sampling using the Sampling Control Panel.')}
      </InLineHelpText>
      <InLineHelpTitle>{localise('waveform-editor-help.title.2', 'Parameter options')}</InLineHelpTitle>
      <HelpGrid>
        <Glyph iconId="vki-gears" style={style} />
        <Text relativeSize={-1} lineHeightInEm={1.4}>
          {localise('waveform-editor-help.4', 'Edit parameter options, including increment and linked variables.')}
        </Text>
        <Glyph iconId="vki-sampling-control" style={style} />
        <Text relativeSize={-1} lineHeightInEm={1.4}>
          {localise('waveform-editor-help.5', 'Control which parameters are displayed in the Sampling Control Panel.')}
        </Text>
      </HelpGrid>
    </div>
  );
}

const Row = styled.div`
  display: flex;
  align-items: center;
  gap: 4px;
`;

/**
 * In the flex row the automatic margin takes up the free space, which pushes the help button to
 * the far end.
 */
const Right = styled.span`
  margin-left: auto;
`;

/**
 * The children fill two columns in turn, so an icon must be followed directly by its text; one
 * child more or less would shift all pairs after it.
 */
const HelpGrid = styled.div`
  display: grid;
  grid-template-columns: auto 1fr;
  align-items: center;
  gap: 8px;
  margin-top: 6px;
`;
