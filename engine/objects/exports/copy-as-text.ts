import { ZorbelError } from 'engine/protocol/error';
import { type ExportedBlock, type ExportedSection, kTextOf } from 'engine/protocol/export-messages';
import { hasDecimalComma } from 'libs/utility/decimal-comma';
import { getHost } from 'shell/host/current-host';
import { getConnection } from '../current-connection';

/** More would keep every program busy that is asked to paste it. */
const kMostBytes = 50e6;
const kBytesPerCell = 10;

/** Resolves when the system's clipboard has the text; throws when that would be too much. */
export function copyAsText(section: ExportedSection): Promise<void> {
  const bytes = section.blocks.reduce(
    (sum, block) => sum + countRows(block) * kBytesPerCell * (1 + block.channels.length),
    0,
  );
  if (bytes > kMostBytes) {
    const megabytes = Math.round(bytes / 1e6);
    throw new ZorbelError(
      `The selection is too long for the clipboard: its text would have some ${megabytes} MB. Export it to a file instead.`,
      'TOO_LONG',
    );
  }
  return new Promise((resolve, reject) =>
    getConnection().request(kTextOf, { section, hasDecimalComma: hasDecimalComma() }, (error, text = '') => {
      if (error) reject(error);
      else resolve(getHost().copyText(text));
    }),
  );
}

/** At most: signals of different rates may have samples at the same ticks. */
function countRows({ from, to, secsPerTick, channels, comments }: ExportedBlock): number {
  const rates = new Set(channels.map(({ signal }) => signal.samplesPerSec));
  const samples = [...rates].reduce((sum, samplesPerSec) => sum + (to - from) * secsPerTick * samplesPerSec, 0);
  return Math.min(to - from, samples + comments.length);
}
