import {
  kCloseMemory,
  kCompleteComment,
  kFindExtremes,
  kLevelsMade,
  kOpenMemory,
  kReadAround,
  kReadItems,
  type PieceRef,
} from 'engine/protocol/sample-messages';
import type { Service } from '../service';
import type { FoundPiece, Pieces } from './pieces';
import type { Stores } from './stores';

/** Answers what the page asks about samples, all in base units. */
export function registerSamples(service: Service, stores: Stores, pieces: Pieces): void {
  service.answer(kReadItems, ({ reads }) => {
    const found = reads.map(({ piece: ref }) => pieces.find(ref));
    const ahead = reads.map(({ level, first, count }, i) => {
      const channel = found[i];
      return channel?.holder.itemsAhead?.(channel.series, level, first, count);
    });
    const counts = reads.map(
      ({ level, first, count }, i) =>
        ahead[i]?.length ?? Math.max(0, Math.min(count, (found[i]?.piece.itemCount(level) ?? 0) - first)),
    );
    const items = new Float32Array(counts.reduce((sum, count) => sum + count, 0));
    let offset = 0;
    const hitDiscarded = reads.map(({ piece: ref, level, first }, i) => {
      const channel = found[i];
      // A monitored block that has just ended.
      if (!channel) return true;
      const count = counts[i] as number;
      const known = ahead[i];
      if (known) {
        items.set(known, offset);
        offset += count;
        return false;
      }
      const read = channel.piece.read(level, first, count, items.subarray(offset, offset + count));
      offset += count;
      if (!read.isExact) makeExact(channel, ref);
      return read.hitDiscarded;
    });
    return { items, counts, hitDiscarded };
  });
  const makeExact = ({ holder, source, series }: FoundPiece, { store, block, place, first }: PieceRef) => {
    void holder.shifted
      .make(source, series, first)
      .then(isMade => isMade && service.send(kLevelsMade, { store, block, place, first }))
      // The recording was closed, which must not end the others with the service.
      .catch(error => service.log(String(error)));
  };

  service.answer(kReadAround, ({ places, reach }) => {
    const starts: number[] = [];
    const samples: Float32Array[] = [];
    for (const { piece: ref, sample } of places) {
      const piece = pieces.find(ref)?.piece;
      const start = Math.max(0, sample - reach);
      const values = new Float32Array(Math.max(0, Math.min(piece?.samples ?? 0, sample + reach + 1) - start));
      piece?.read(1, start, values.length, values);
      starts.push(start);
      samples.push(values);
    }
    return { starts, samples };
  });

  service.answer(kFindExtremes, ({ ranges }) =>
    pieces.withComputed(
      ranges.map(({ piece, to }) => ({ ...piece, end: to })),
      () =>
        ranges.map(
          ({ piece, from, to }) => pieces.find(piece)?.piece.extremes(from, to) ?? { min: Number.NaN, max: Number.NaN },
        ),
    ),
  );

  service.take(kOpenMemory, ({ store }) => stores.openMemory(store));
  service.take(kCloseMemory, ({ store }) => stores.closeMemory(store));
  service.take(kCompleteComment, ({ store, comment }) => stores.find(store)?.blocks?.takeComment(comment));
}
