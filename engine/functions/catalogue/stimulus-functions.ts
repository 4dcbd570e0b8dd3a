import { QelEnumHRESULTs, SpecialSegmentLengths } from 'engine/protocol/enums';
import {
  type FunctionDescriptor,
  type FunctionInput,
  numberInput,
  operandInput,
  result,
  signalInput,
  textInput,
} from './descriptor';

const kMostSegments = 12;

/**
 * What stimulus waveforms are made of. They stand in no list; waveform scripts call them.
 * `WaveformPlayer` plays them, and `../stimulus/heights.ts` says which of their inputs are heights.
 */
export const kStimulusFunctions: readonly FunctionDescriptor[] = [
  {
    name: 'Segment',
    displayName: 'Segment',
    shortName: 'segment',
    categories: [],
    aliases: [],
    description: 'One part of a train: a level or a waveform for a length of time.',
    inputs: [
      live('Input', 0, 'Level or waveform to play.'),
      live(
        'Duration (s)',
        SpecialSegmentLengths.kSegmentLengthFromSource,
        'Length; −1 without end, −2 that of the waveform, −3 what is left of the period.',
      ),
      textInput('Name', '', 'Name for comments.'),
      numberInput('Flags', QelEnumHRESULTs.kQelHRSegmentMarker, undefined, '256 adds a comment at each start.'),
    ],
    outputs: result(),
  },
  {
    name: 'Train',
    displayName: 'Train',
    shortName: 'train',
    categories: ['System'],
    aliases: [],
    description: 'Plays segments one after the other, once or repeatedly.',
    inputs: [
      live('Repeats', 1, 'How often to play; −1 without end.'),
      live('Scale', 1, 'Factor for every value.'),
      live('Offset', 0, 'Added to every value before it is scaled.'),
      live('Minimum period (s)', 0, 'Shortest time from one repeat to the next.'),
      numberInput('Loop start', 0, undefined, 'Segment at which each repeat begins; 0 is the first.'),
      ...Array.from({ length: kMostSegments }, (_, i) => signalInput(`Segment ${i + 1}`, 'Segment to play.')),
    ],
    outputs: result(),
  },
  {
    name: 'Ramp',
    displayName: 'Ramp',
    shortName: 'ramp',
    categories: [],
    aliases: [],
    description: 'Changes evenly from one level to another.',
    inputs: [
      live('From', 0, 'First level.'),
      live('To', 1, 'Last level.'),
      live('Duration (s)', 1, 'Length of the change.'),
    ],
    outputs: result(),
  },
  periodic('Sine', 'sine', 'A sine wave with amplitude 1.'),
  periodic('Triangle', 'triangle', 'A triangle wave with amplitude 1.'),
];

function periodic(name: string, shortName: string, description: string): FunctionDescriptor {
  return {
    name,
    displayName: name,
    shortName,
    categories: [],
    aliases: [],
    description,
    inputs: [live('Frequency (Hz)', 1, 'Waves in a second.'), live('Phase (°)', 0, 'Where in the wave it begins.')],
    outputs: result(),
  };
}

/** A number that can change while the stimulus plays. */
function live(name: string, value: number, description: string): FunctionInput {
  return { ...operandInput(name, value, description), value };
}
