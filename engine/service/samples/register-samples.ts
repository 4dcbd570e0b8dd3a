import {
  kCloseMemory,
  kCompleteComment,
  kFindExtremes,
  kLevelsMade,
  kOpenMemory,
  kReadAround,
  kReadItems,
  kSetNextUnits,
} from 'engine/protocol/sample-messages';
import type { Service } from '../service';
import type { Pieces } from './pieces';
import type { Stores } from './stores';

/** Answers what the page asks about samples, all in base units. */
export function registerSamples(service: Service, stores: Stores, pieces: Pieces): void {
  service.answer(kReadItems, ({ piece: ref, level, first, count }) => {
    const found = pieces.find(ref);
    // A monitored block that has just ended.
    if (!found) return { items: new Float32Array(0), hitDiscarded: true };
    const items = new Float32Array(Math.max(0, Math.min(count, found.piece.itemCount(level) - first)));
    const { hitDiscarded, isExact } = found.piece.read(level, first, items.length, items);
    if (!isExact) {
      const { store, block, place } = ref;
      void found.holder.shifted
        .make(found.source, found.series, ref.first)
        .then(isMade => isMade && service.send(kLevelsMade, { store, block, place, first: ref.first }))
        // The recording was closed, which must not end the others with the service.
        .catch(error => service.log(String(error)));
    }
    return { items, hitDiscarded };
  });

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

  service.answer(kFindExtremes, async ({ ranges }) => {
    await pieces.whenComputed(ranges.map(({ piece }) => piece));
    return ranges.map(
      ({ piece, from, to }) => pieces.find(piece)?.piece.extremes(from, to) ?? { min: Number.NaN, max: Number.NaN },
    );
  });

  service.take(kOpenMemory, ({ store }) => stores.openMemory(store));
  service.take(kCloseMemory, ({ store }) => stores.closeMemory(store));
  service.take(kCompleteComment, ({ store, comment }) => stores.find(store)?.blocks?.writeComment(comment));
  service.take(kSetNextUnits, ({ store: number, units }) => {
    const store = stores.find(number);
    if (store) store.units = units;
  });
}
