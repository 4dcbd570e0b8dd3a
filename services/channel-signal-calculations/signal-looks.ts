import type { Signal } from 'libs/chart-dataset/signal';
import { z } from 'zod';

export const SignalLooksSchema = z.record(
  z.string(),
  z.object({ colorIndex: z.number(), eventDisplayMode: z.number() }),
);
/** How signals are drawn, by their local ids: one that is made again gets another colour by itself. */
export type SignalLooks = z.infer<typeof SignalLooksSchema>;

export const looksOf = (signals: readonly Signal[]): SignalLooks =>
  Object.fromEntries(
    signals.map(({ id, colorIndex, eventDisplayMode }) => [id.localId, { colorIndex, eventDisplayMode }]),
  );

export function restoreLooks(signals: readonly Signal[], looks: SignalLooks): void {
  for (const signal of signals) {
    const look = looks[signal.id.localId];
    if (!look) continue;
    signal.setColorIndex(look.colorIndex);
    signal.setEventDisplayMode(look.eventDisplayMode);
  }
}
