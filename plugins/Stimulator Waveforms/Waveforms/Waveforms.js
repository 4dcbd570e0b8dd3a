/**
 * The stimulus waveforms that come with the program. Protocols hold the names of waveforms and inputs and the order of the
 * inputs: never change one. A new input comes last, with a default at which stored protocols play as before.
 *
 * A waveform describes what is played. Its parameters may be variables that change meanwhile, or the nodes of a diagram, so
 * `apply` neither calculates with them nor looks at them: that is left to the functions it calls. An amplitude is missing
 * there because the output itself scales.
 */
const kType = 'Stimulator Waveform';

function makeInputs({ kMilli }) {
  const amplitude = ['useOutputScaling', 'stimulatorAmplitude'];
  const longest = 1e6;
  const shortest = 0.00005;
  const all = {
    amplitude: { description: 'Amplitude', unit: 'V', default: 1, properties: amplitude },
    pulseWidth: {
      description: 'Pulse width',
      unit: 's',
      default: 0.001,
      range: [shortest, longest],
      unitPrefix: kMilli,
      properties: ['stimulatorPulseWidth'],
    },
    frequency: {
      description: 'Frequency',
      unit: 'Hz',
      default: 1,
      range: [0.001, 10_000],
      properties: ['stimulatorPulseRate'],
    },
    delay: { description: 'Delay', unit: 's', default: 0, range: [0, 86_400] },
    commonRepeats: { description: 'Repeats', default: 1, range: [1, 1e9], resolution: 1 },
    interval: { description: 'Pulse interval', unit: 's', default: 0.01, range: [0.0001, longest], unitPrefix: kMilli },
    pulses: { description: 'Pulses per train', default: 10, range: [1, 1e6], resolution: 1 },
    trainInterval: { description: 'Train interval', unit: 's', default: 5, range: [0.001, 86_400] },
    gap: { description: 'Gap between phases', unit: 's', default: 0, range: [0, longest], unitPrefix: kMilli },
    firstLevel: { description: 'First level', unit: 'V', default: 0, properties: ['stimulatorAmplitude'] },
    secondLevel: { description: 'Second level', unit: 'V', default: 1, properties: ['stimulatorAmplitude'] },
    firstDuration: { description: 'First duration', unit: 's', default: 1, range: [shortest, longest] },
    secondDuration: { description: 'Second duration', unit: 's', default: 1, range: [shortest, longest] },
    startLevel: { description: 'Start level', unit: 'V', default: 0, properties: ['stimulatorAmplitude'] },
    endLevel: { description: 'End level', unit: 'V', default: 1, properties: ['stimulatorAmplitude'] },
    duration: { description: 'Duration', unit: 's', default: 1, range: [shortest, longest] },
    hold: { description: 'Hold time', unit: 's', default: 0, range: [0, longest] },
    current: {
      description: 'Current',
      unit: 'A',
      default: 0.001,
      unitPrefix: kMilli,
      properties: [...amplitude, 'legacyIsoStimCurrent'],
    },
  };
  return (name, changes) => {
    const { range, ...members } = { ...all[name], ...changes };
    return { name, type: 'number', ...members, ...(range && { range: { rangeMin: range[0], rangeMax: range[1] } }) };
  };
}

const wait = (play, delay) => play.Segment(0, delay, 'Delay', 0);
const rest = play => play.Segment(0, -3, 'Rest', 0);
const period = (play, frequency) => play.Divide(1, frequency);

function playPulses(play, [, pulseWidth, frequency, delay, repeats]) {
  const pulse = play.Segment(1, pulseWidth, 'Pulse');
  return play.Train(repeats, 1, 0, period(play, frequency), 1, wait(play, delay), pulse, rest(play));
}

const playWaves =
  shape =>
  (play, [, frequency, delay, cycles]) => {
    const waves = play.Segment(play[shape](frequency, 0), play.Divide(cycles, frequency), shape);
    return play.Train(1, 1, 0, 0, 1, wait(play, delay), waves);
  };

module.exports = {
  features({ 'zorbel-enums': { LegacyIsoStimulators, UnitPrefix } }) {
    const input = makeInputs(UnitPrefix);
    const isIsolated = output => output.internalIsoStim || Object.values(LegacyIsoStimulators).includes(output.type);
    const isPlain = output => !isIsolated(output);
    const hasBothSigns = output => isPlain(output) && output.outputRanges.some(({ min }) => min < 0);

    const make = (name, displayName, inputs, play, supports = isPlain) => ({
      type: kType,
      name,
      displayName,
      inputs: inputs.map(one => (typeof one === 'string' ? input(one) : one)),
      outputs: [{ name: 'Waveform' }],
      apply: (params, Calculations) => ({ Waveform: play(Calculations, params) }),
      supportsCapabilities: output => ({ supported: supports(output) }),
    });
    // Made anew for each waveform: callers write values into them.
    const waveInputs = () => [
      'amplitude',
      input('frequency', { properties: ['stimulatorFrequency'] }),
      'delay',
      input('commonRepeats', { description: 'Cycles', default: 10 }),
    ];

    return [
      make('Pulse', 'Pulse', ['amplitude', 'pulseWidth', 'frequency', 'delay', 'commonRepeats'], playPulses),
      make(
        'DoublePulse',
        'Double pulse',
        ['amplitude', 'pulseWidth', 'interval', 'frequency', 'delay', 'commonRepeats'],
        (play, [, pulseWidth, interval, frequency, delay, repeats]) => {
          const two = play.Train(2, 1, 0, interval, 0, play.Segment(1, pulseWidth, 'Pulse', 0), rest(play));
          const pulses = play.Segment(two, -2, 'Pulses');
          return play.Train(repeats, 1, 0, period(play, frequency), 1, wait(play, delay), pulses, rest(play));
        },
      ),
      make(
        'PulseTrain',
        'Pulse train',
        [
          'amplitude',
          'pulseWidth',
          input('frequency', { description: 'Pulse frequency', default: 10 }),
          'pulses',
          'trainInterval',
          'delay',
          'commonRepeats',
        ],
        (play, [, pulseWidth, frequency, pulses, trainInterval, delay, repeats]) => {
          const pulse = play.Segment(1, pulseWidth, 'Pulse', 0);
          const train = play.Segment(
            play.Train(pulses, 1, 0, period(play, frequency), 0, pulse, rest(play)),
            -2,
            'Train',
          );
          return play.Train(repeats, 1, 0, trainInterval, 1, wait(play, delay), train, rest(play));
        },
      ),
      make(
        'BiphasicPulse',
        'Biphasic pulse',
        ['amplitude', 'pulseWidth', 'gap', 'frequency', 'delay', 'commonRepeats'],
        (play, [, pulseWidth, gap, frequency, delay, repeats]) =>
          play.Train(
            repeats,
            1,
            0,
            period(play, frequency),
            1,
            wait(play, delay),
            play.Segment(1, pulseWidth, 'First phase'),
            play.Segment(0, gap, 'Gap', 0),
            play.Segment(-1, pulseWidth, 'Second phase', 0),
            rest(play),
          ),
        hasBothSigns,
      ),
      make(
        'Step',
        'Step',
        ['firstLevel', 'firstDuration', 'secondLevel', 'secondDuration', 'commonRepeats'],
        (play, [firstLevel, firstDuration, secondLevel, secondDuration, repeats]) => {
          const first = play.Segment(firstLevel, firstDuration, 'First level', 0);
          return play.Train(repeats, 1, 0, 0, 0, first, play.Segment(secondLevel, secondDuration, 'Second level'));
        },
      ),
      make(
        'Ramp',
        'Ramp',
        ['startLevel', 'endLevel', 'duration', 'hold', 'commonRepeats'],
        (play, [startLevel, endLevel, duration, hold, repeats]) => {
          const ramp = play.Segment(play.Ramp(startLevel, endLevel, duration), -2, 'Ramp');
          return play.Train(repeats, 1, 0, 0, 0, ramp, play.Segment(endLevel, hold, 'Hold', 0));
        },
      ),
      make('Sine', 'Sine wave', waveInputs(), playWaves('Sine'), hasBothSigns),
      make('Triangle', 'Triangle wave', waveInputs(), playWaves('Triangle'), hasBothSigns),
      make('Constant', 'Constant', ['amplitude', 'duration', 'delay'], (play, [, duration, delay]) =>
        play.Train(1, 1, 0, 0, 1, wait(play, delay), play.Segment(1, duration, 'Level')),
      ),
      make(
        'IsolatedPulse',
        'Isolated pulse',
        [
          'current',
          input('pulseWidth', { properties: ['stimulatorPulseWidth', 'legacyIsoStimPulseWidth'] }),
          'frequency',
          'delay',
          'commonRepeats',
        ],
        playPulses,
        isIsolated,
      ),
    ];
  },
};
