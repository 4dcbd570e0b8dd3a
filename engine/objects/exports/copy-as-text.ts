import { ZorbelError } from 'engine/protocol/error';
import { type ExportedSection, kTextOf } from 'engine/protocol/export-messages';
import { getHost } from 'shell/host/current-host';
import { getConnection } from '../current-connection';

/** More would keep every program busy that is asked to paste it. */
const kMostBytes = 50e6;
const kBytesPerCell = 10;

/** Fills the system's clipboard; throws when that would be too much. */
export function copyAsText(section: ExportedSection): void {
  const bytes = section.blocks.reduce(
    (sum, { from, to, channels }) => sum + (to - from) * kBytesPerCell * (1 + channels.length),
    0,
  );
  if (bytes > kMostBytes) {
    const megabytes = Math.round(bytes / 1e6);
    throw new ZorbelError(
      `The selection is too long for the clipboard: its text would have some ${megabytes} MB. Export it to a file instead.`,
      'TOO_LONG',
    );
  }
  getConnection().request(kTextOf, { section }, (error, text) => {
    if (error || text === undefined) console.error('The selection was not copied.', error);
    else
      getHost()
        .copyText(text)
        .catch(reason => console.error('The selection was not copied.', reason));
  });
}
