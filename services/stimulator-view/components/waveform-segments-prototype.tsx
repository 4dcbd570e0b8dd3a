/*
 * Renders the segments editor when the preference showStimulatorSegmentsUI is on, and nothing
 * otherwise. The editor's module comes through a dynamic import, and the static import beside it
 * brings in types alone.
 */
import { showLater } from 'libs/components/show-later';
import { getPluginPreference } from 'libs/varn-plugins/plugins-preferences';
import { observer } from 'mobx-react-lite';
import type { ComponentProps } from 'react';
import type { WaveformSegments as Segments } from './segments/waveform-segments';

/**
 * Defined once at module level, so that renders share one component type and do not remount the
 * editor.
 */
const WaveformSegments = showLater(async () => (await import('./segments/waveform-segments')).WaveformSegments);

/** Only for developers who have asked for it. */
export const WaveformSegmentsPrototype = observer(function WaveformSegmentsPrototype(
  props: ComponentProps<typeof Segments>,
) {
  return getPluginPreference('showStimulatorSegmentsUI') ? <WaveformSegments {...props} /> : null;
});
