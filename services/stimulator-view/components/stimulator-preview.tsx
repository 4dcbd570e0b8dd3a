/*
 * Draws a protocol's waveform in a chart, with playback buttons above it and any calculation error
 * below. A hook makes the view model after mounting and disposes of it at unmounting; the chart
 * takes its preview from it, and the buttons its playback controller. Until it exists only the
 * frame and the title are shown. The error is read from the protocol itself, so it can appear
 * without the view model.
 */
import type { ButtonSize } from 'libs/components/base-button';
import { StandardButton } from 'libs/components/standard-buttons';
import { Text } from 'libs/components/text/text';
import { localise } from 'libs/localisation/localise';
import { DataPreview } from 'libs/varn-data-preview/data-preview';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { StimulatorPreviewViewModel } from '../stimulator-preview-view-model';
import type { StimulatorProtocol } from '../stimulator-protocol';

/** Lives as long as the component, and stays with the first protocol. It is made when there is something to draw on. */
export function usePreviewViewModel(protocol: StimulatorProtocol): StimulatorPreviewViewModel | undefined {
  // Undefined during the first render, since effects run after it, so callers must cope without a
  // view model.
  const [viewModel, setViewModel] = useState<StimulatorPreviewViewModel>();
  useEffect(() => {
    const made = new StimulatorPreviewViewModel(protocol);
    setViewModel(made);
    // Each run of the effect disposes of the very instance it made, which keeps the pairing right
    // even if React mounts the component twice, as strict mode does in development.
    return () => void made.dispose();
  }, []);
  return viewModel;
}

interface StimulatorPreviewProps {
  protocol: StimulatorProtocol;
  title: string;
}

export const StimulatorPreview = observer(function StimulatorPreview({ protocol, title }: StimulatorPreviewProps) {
  const viewModel = usePreviewViewModel(protocol);
  return (
    <Column aria-label={title}>
      <Line>
        <Text weight="medium">{title}</Text>
        {viewModel && <PlaybackControls previewViewModel={viewModel} size="small" />}
      </Line>
      <Chart>{viewModel && <DataPreview model={viewModel.preview} />}</Chart>
      <WaveformError protocol={protocol} />
    </Column>
  );
});

/** What is shown then is not the waveform. */
const WaveformError = observer(function WaveformError({ protocol }: { protocol: StimulatorProtocol }) {
  // Being read in a small observer of its own, a changed error redraws this text and not the
  // chart.
  const error = protocol.waveformCalculationFunction.getLastError();
  if (!error) return null;
  return (
    <Text intent="warning" relativeSize={-1} lineHeightInEm={1.4}>
      {localise('stimulator-preview.waveform-error', 'The waveform cannot be computed: ${0}', error.message)}
    </Text>
  );
});

const kKey = 'stimulator-preview-controls.PlaybackControls';
const kTitles = {
  restart: localise(`${kKey}.restart`, 'Restart waveform playback'),
  slower: localise(`${kKey}.slower`, 'Slow down waveform playback'),
  pause: localise(`${kKey}.pause`, 'Pause waveform playback'),
  play: localise(`${kKey}.rewind`, 'Play through waveform'),
  faster: localise(`${kKey}.faster`, 'Speed up waveform playback'),
};

interface PlaybackControlsProps {
  previewViewModel: StimulatorPreviewViewModel;
  size?: ButtonSize;
  className?: string;
}

/**
 * The controller is taken out of the view model during rendering, so the observer notices if an
 * observable controller appears later.
 */
export const PlaybackControls = observer(function PlaybackControls({
  previewViewModel: { playbackController: player },
  size,
  className,
}: PlaybackControlsProps) {
  // The empty bar keeps the caller's class name, and with it its place in the layout.
  if (!player) return <Buttons className={className} />;
  const { isPlaying, datasetReady } = player;
  // Restart is always enabled. Slower and faster work only during playback and stop at the ends of
  // the speed range, while play and pause wait for the dataset.
  const button = (title: string, icon: string, disabled: boolean, onClick: () => void) => (
    <StandardButton {...{ title, icon, disabled, onClick, size }} aria-label={title} />
  );
  return (
    <Buttons className={className}>
      {button(kTitles.restart, 'vki-refresh', false, () => void player.restart())}
      {button(kTitles.slower, 'vki-media-rewind', !isPlaying || player.atMinSpeed, () => player.slower())}
      {isPlaying
        ? button(kTitles.pause, 'vki-media-pause', !datasetReady, () => player.stop())
        : button(kTitles.play, 'vki-media-playback', !datasetReady, () => player.start())}
      {button(kTitles.faster, 'vki-media-fastforward', !isPlaying || player.atMaxSpeed, () => player.faster())}
      <Text relativeSize={-1} intent="muted" title={localise(`${kKey}.speed`, 'Playback speed')}>
        {player.formattedPlaybackSpeed}×
      </Text>
    </Buttons>
  );
});

/**
 * Starts from 280 pixels, then grows or shrinks with the space, so previews can share a row.
 */
const Column = styled.section`
  display: flex;
  flex: 1 1 280px;
  flex-direction: column;
  gap: 6px;
  min-width: 0;
`;

const Line = styled.div`
  display: flex;
  align-items: center;
  justify-content: space-between;
`;

const Buttons = styled.div`
  display: flex;
  align-items: center;
  gap: 4px;
`;

/**
 * The fixed height keeps the layout still while the chart is not there yet.
 */
const Chart = styled.div`
  display: flex;
  height: 210px;
  border: 1px solid ${({ theme }) => theme.panelBorder};
`;
