import { QelEnumDataType } from 'engine/protocol/enums';
import { kCyclePresets } from '../cycles/presets';
import {
  autoInput,
  type FunctionDescriptor,
  kSource,
  numberInput,
  operandInput,
  optionInput,
  result,
  signalInput,
  wholeInput,
} from './descriptor';

const kPlainNumbers = "Numbers are in the signal's unit without prefix: 0.005 for 5 mV.";
const kPlainLimit = "In the signal's unit without prefix; auto sets no limit.";
const kHertz: [number, number] = [0.001, 100_000];

// Any number will do: it becomes 2, 4, 6 or 8.
const kOrder = wholeInput('Order', 2, undefined, 'Steepness: 2 is gentle, 8 is steep.');
const kPhase = optionInput(
  'Phase',
  ['Causal', 'Zero phase'],
  'Zero phase does not delay the signal, but shows new values later.',
);

/** The functions that users see, in the order of the library. */
export const kSignalFunctions: readonly FunctionDescriptor[] = [
  arithmetic('Add', 'sum', ['plus', 'sum', 'offset'], 'Adds two signals, or a number to a signal.', 0),
  arithmetic(
    'Subtract',
    'difference',
    ['minus', 'difference', 'baseline'],
    'Subtracts the second signal or number from the first.',
    0,
  ),
  arithmetic(
    'Multiply',
    'product',
    ['times', 'gain', 'product'],
    'Multiplies two signals, or a signal by a number.',
    1,
  ),
  arithmetic('Divide', 'quotient', ['ratio', 'quotient'], 'Divides the first signal or number by the second.', 1),
  {
    name: 'Scale',
    displayName: 'Scale',
    shortName: 'scaled',
    categories: ['Arithmetic'],
    aliases: ['gain', 'factor', 'invert'],
    description: 'Multiplies a signal by a number.',
    inputs: [kSource, numberInput('Factor', 1, undefined, 'Number to multiply by.')],
    outputs: result(),
  },
  {
    name: 'Rectify',
    displayName: 'Rectify',
    shortName: 'rectified',
    categories: ['Arithmetic'],
    aliases: ['absolute', 'abs', 'EMG'],
    description: 'Makes negative values positive, or zero.',
    inputs: [
      kSource,
      optionInput(
        'Mode',
        ['Full wave', 'Half wave'],
        'Full wave turns negative values round, half wave makes them zero.',
      ),
    ],
    outputs: result(),
  },
  {
    name: 'Clip',
    displayName: 'Clip',
    shortName: 'clipped',
    categories: ['Arithmetic'],
    aliases: ['limit', 'clamp', 'range'],
    description: 'Limits a signal to a range.',
    inputs: [
      kSource,
      autoInput('Minimum', `Lowest value. ${kPlainLimit}`),
      autoInput('Maximum', `Highest value. ${kPlainLimit}`),
    ],
    outputs: result(),
  },
  {
    name: 'MathFunction',
    displayName: 'Math function',
    shortName: 'result',
    categories: ['Arithmetic'],
    aliases: ['square', 'root', 'log', 'exponential', 'reciprocal'],
    description: 'Applies a mathematical function to every value.',
    inputs: [
      kSource,
      optionInput(
        'Operation',
        ['Square', 'Square root', 'Reciprocal', 'Natural logarithm', 'Logarithm base 10', 'Exponential'],
        'Function to apply.',
      ),
    ],
    outputs: result(),
  },
  {
    name: 'SmoothSeconds',
    displayName: 'Smooth',
    shortName: 'smoothed',
    categories: ['Smoothing'],
    aliases: ['average', 'moving average', 'noise', 'mean'],
    description: 'Averages each value with its neighbours over a length of time.',
    inputs: [kSource, numberInput('Length (s)', 0.1, [0, 3600], 'Length of time to average, centred on each value.')],
    outputs: result(),
  },
  {
    name: 'Smoothing',
    displayName: 'Smoothing',
    shortName: 'smoothed',
    categories: ['Smoothing'],
    aliases: ['median', 'triangular', 'Savitzky-Golay', 'spikes'],
    description: 'Smooths by one of several methods over a number of samples.',
    inputs: [
      kSource,
      optionInput(
        'Method',
        ['Moving average', 'Triangular', 'Median', 'Savitzky-Golay'],
        'Median removes spikes, Savitzky-Golay keeps the height of peaks.',
      ),
      wholeInput('Window (samples)', 11, [3, 10_001], 'Number of samples used for each value.'),
    ],
    outputs: result(),
  },
  {
    name: 'LowPass',
    displayName: 'Low-pass filter',
    shortName: 'low-pass',
    categories: ['Filters'],
    aliases: ['Butterworth', 'noise', 'smooth'],
    description: 'Removes fast changes above a frequency.',
    inputs: [
      kSource,
      numberInput('Cutoff (Hz)', 30, kHertz, 'Frequency above which changes are removed.'),
      kOrder,
      kPhase,
    ],
    outputs: result(),
  },
  {
    name: 'HighPass',
    displayName: 'High-pass filter',
    shortName: 'high-pass',
    categories: ['Filters'],
    aliases: ['Butterworth', 'baseline', 'drift'],
    description: 'Removes slow changes below a frequency.',
    inputs: [
      kSource,
      numberInput('Cutoff (Hz)', 0.5, kHertz, 'Frequency below which changes are removed.'),
      kOrder,
      kPhase,
    ],
    outputs: result(),
  },
  {
    name: 'BandPass',
    displayName: 'Band-pass filter',
    shortName: 'band-pass',
    categories: ['Filters'],
    aliases: ['Butterworth', 'EEG', 'EMG'],
    description: 'Keeps the frequencies between two limits.',
    inputs: [
      kSource,
      numberInput('Low cutoff (Hz)', 1, kHertz, 'Lowest frequency kept.'),
      numberInput('High cutoff (Hz)', 30, kHertz, 'Highest frequency kept.'),
      kOrder,
      kPhase,
    ],
    outputs: result(),
  },
  {
    name: 'Notch',
    displayName: 'Notch filter',
    shortName: 'notch',
    categories: ['Filters'],
    aliases: ['mains', 'hum', '50 Hz', '60 Hz', 'band-stop'],
    description: 'Removes one frequency, such as mains hum.',
    inputs: [
      kSource,
      numberInput('Frequency (Hz)', 50, kHertz, 'Frequency to remove.'),
      numberInput('Width (Hz)', 2, kHertz, 'Width of the band removed.'),
      kPhase,
    ],
    outputs: result(),
  },
  {
    name: 'Derivative',
    displayName: 'Derivative',
    shortName: 'derivative',
    categories: ['Change over time'],
    aliases: ['slope', 'differentiate', 'rate of change', 'dP/dt'],
    description: 'Shows how fast a signal changes.',
    inputs: [kSource, wholeInput('Window (samples)', 3, [3, 10_001], 'More samples give a smoother result.')],
    outputs: result(),
  },
  {
    name: 'Integral',
    displayName: 'Integral',
    shortName: 'integral',
    categories: ['Change over time'],
    aliases: ['area', 'volume', 'integrate', 'cumulative'],
    description: 'Adds up a signal over time, such as flow to volume.',
    inputs: [
      kSource,
      optionInput(
        'Reset',
        ['Never', 'Every interval', 'At each rise through zero'],
        'When the sum begins again at zero.',
      ),
      numberInput('Interval (s)', 1, [0.001, 86_400], 'Time between resets, for "Every interval".'),
    ],
    outputs: result(),
  },
  {
    name: 'MovingStatistic',
    displayName: 'Moving statistic',
    shortName: 'statistic',
    categories: ['Moving statistics'],
    aliases: ['RMS', 'envelope', 'standard deviation', 'maximum', 'minimum', 'amplitude'],
    description: 'Shows a statistic of the values around each moment.',
    inputs: [
      kSource,
      optionInput(
        'Statistic',
        ['RMS', 'Standard deviation', 'Maximum', 'Minimum', 'Peak to peak'],
        'RMS shows the strength of an EMG.',
      ),
      numberInput('Window (s)', 0.1, [0, 3600], 'Length of time used for each value.'),
    ],
    outputs: result(),
  },
  {
    name: 'CyclicMeasurement',
    displayName: 'Cyclic measurement',
    shortName: 'measurement',
    categories: ['Cycles and events'],
    aliases: ['heart rate', 'pulse', 'breathing', 'BPM', 'peaks', 'period'],
    description: 'Finds beats, breaths or other cycles and measures each one.',
    inputs: [
      kSource,
      optionInput(
        'Measurement',
        ['Rate', 'Frequency', 'Period', 'Maximum', 'Minimum', 'Mean', 'Height', 'Count'],
        'What to measure of each cycle.',
      ),
      optionInput(
        'Preset',
        kCyclePresets.map(preset => preset.name),
        'What kind of signal it is.',
      ),
      autoInput(
        'Detection value',
        "Threshold in the signal's unit without prefix, or smallest peak height in standard deviations.",
      ),
    ],
    outputs: result(QelEnumDataType.kQelEnumDataTypeEventOrFloatEx),
  },
  {
    name: 'EventRate',
    displayName: 'Event rate',
    shortName: 'event rate',
    categories: ['Cycles and events'],
    aliases: ['spikes', 'firing rate', 'frequency'],
    description: 'Shows how often events occur.',
    inputs: [
      {
        ...signalInput('Events', 'A signal with events, such as a cyclic measurement.'),
        preferredSourceType: QelEnumDataType.Event,
      },
      numberInput('Window (s)', 1, [0.001, 3600], 'Length of time in which events are counted.'),
    ],
    outputs: result(),
  },
  {
    name: 'Shift',
    displayName: 'Shift in time',
    shortName: 'shifted',
    categories: ['Timing'],
    aliases: ['delay', 'align', 'latency'],
    description: 'Moves a signal earlier or later.',
    inputs: [kSource, numberInput('Time (s)', 0, [-3600, 3600], 'Positive values move the signal later.')],
    outputs: result(),
  },
];

function arithmetic(
  name: string,
  shortName: string,
  aliases: string[],
  description: string,
  neutral: number,
): FunctionDescriptor {
  return {
    name,
    displayName: name,
    shortName,
    categories: ['Arithmetic'],
    aliases,
    description,
    inputs: [
      operandInput('A', neutral, `First value. ${kPlainNumbers}`),
      operandInput('B', neutral, `Second value. ${kPlainNumbers}`),
    ],
    outputs: result(),
  };
}
