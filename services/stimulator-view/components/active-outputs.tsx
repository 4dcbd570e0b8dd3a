/*
 * Renders up to three status bar buttons: what is stimulating now, what the next start will
 * stimulate, and what it will leave silent with the reasons in the tooltip. The stimulator model
 * supplies the state, and as an observer the component follows it. describeSilence turns each
 * protocol to be started into at most one entry, and a button without anything to say is left out.
 * The clicks go back to the model, which shows the view.
 */
import { StatusBarButton, StatusBarButtonLine, StatusBarIcon } from 'libs/components/status-bar-button';
import { localise } from 'libs/localisation/localise';
import { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { StimulatorProjectModel } from '../stimulator-project-model';
import type { StimulatorProtocol } from '../stimulator-protocol';

const kTitle = localise(
  'stimulator-active-outputs.title',
  'Stimuli are being given. Click to show the stimulator view.',
);
const kTitleBefore = localise(
  'stimulator-active-outputs.title-before',
  'These stimuli begin with the recording. Click to show the stimulator view.',
);

/**
 * Says in the status bar what stimulates, and what the next press on "Start" will begin, or will not though it is enabled, since the
 * stimulator's view may be closed, or show another recording.
 */
export const ActiveOutputs = observer(function ActiveOutputs({ model }: { model?: StimulatorProjectModel }) {
  if (!model) return null;
  // A protocol of another recording gets that recording's name in brackets, as in "Pulses
  // (Recording 2)", since names alone would not tell where it runs.
  const names = model.stimulatingProtocols.map(one =>
    model.isOfShownRecording(one) ? one.name : `${one.name} (${one.recording.name})`,
  );
  const next = model.whatStartStimulates;
  // Protocols without any silence give an empty list here and so vanish from the text.
  const silent = model.protocolsToStart.flatMap(describeSilence);
  return (
    <>
      {names.length > 0 && (
        <Protocols title={kTitle} onClick={() => model.showStimulatingProtocols()}>
          {localise('stimulator-active-outputs.text', 'Stimulating: ${0}', names.join(', '))}
        </Protocols>
      )}
      {next && (
        <Protocols title={kTitleBefore} onClick={() => model.showStimulator()}>
          {next}
        </Protocols>
      )}
      {silent.length > 0 && (
        <Protocols title={silent.flatMap(({ why }) => why).join('\n')} onClick={() => model.showStimulator()}>
          {localise(
            'stimulator-active-outputs.text-silent',
            'Start will not stimulate: ${0}',
            silent.map(({ what }) => what).join(', '),
          )}
        </Protocols>
      )}
    </>
  );
});

/** A protocol may give nothing at all, or leave out some of its outputs. */
function describeSilence({
  name,
  isActive,
  silence,
  silentOutputs,
}: StimulatorProtocol): { what: string; why: string[] }[] {
  // The reasons of single outputs come first, then the one of the whole protocol; together they
  // become the lines of the tooltip.
  const why = [...silentOutputs.map(output => output.why), ...(silence ? [silence] : [])];
  if (why.length === 0) return [];
  // The protocol is named without output numbers if it is silent as a whole or not active, even
  // when silentOutputs lists only some of them.
  if (silence || !isActive) return [{ what: name, why }];
  // An active protocol "Pulses" with the silent outputs 1 and 3 becomes "Pulses (output 1, 3)".
  const numbers = silentOutputs.map(({ number }) => number).join(', ');
  return [{ what: localise('stimulator-active-outputs.outputs', '${0} (output ${1})', name, numbers), why }];
}

function Protocols({ title, onClick, children }: { title: string; onClick(): void; children: string }) {
  const theme = useTheme();
  return (
    <StatusBarButton title={title} onClick={onClick}>
      <StatusBarIcon iconId="vki-annotation-stimulator" style={{ color: theme.otherColor('accent') }} />
      <StatusBarButtonLine>{children}</StatusBarButtonLine>
    </StatusBarButton>
  );
}
