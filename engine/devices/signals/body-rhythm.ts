/** When the simulated subject's heart beats and how it breathes. Times are seconds within one cycle. */

export const kHeartCycle = 20;
export const kBreathCycle = 20;
const kBeats = 24;
const kBreath = 4;
const kInspiration = 1.6;
/** No two of the five breaths are equally deep. */
const kDepths = [1, 0.93, 1.06, 0.97, 1.04];

/** R peaks: 72 a minute, faster while breathing in and with a slow wave of ten seconds. */
export function beatTimes(): number[] {
  const times: number[] = [];
  for (let beat = 0; beat < kBeats; beat++) {
    let t = beat / 1.2;
    for (let step = 0; step < 20; step++) t += (beat - beatsBefore(t)) / 1.2;
    times.push(t);
  }
  return times;
}

function beatsBefore(t: number): number {
  return 1.2 * t + 0.046 * Math.sin((2 * Math.PI * t) / kBreath) + 0.03 * Math.sin((2 * Math.PI * t) / 10);
}

/** `flow` in litres a second, positive inwards; `volume` in litres above rest; `expired` is the share of used air at the mouth. */
export function breathAt(t: number): { flow: number; volume: number; expired: number } {
  const depth = kDepths[Math.floor(t / kBreath) % kDepths.length] ?? 1;
  const since = t % kBreath;
  const tidal = 0.5 * depth;
  if (since < kInspiration) {
    const angle = (Math.PI * since) / kInspiration;
    return {
      flow: ((tidal * Math.PI) / (2 * kInspiration)) * Math.sin(angle),
      volume: (tidal * (1 - Math.cos(angle))) / 2,
      expired: 1 / (1 + Math.exp((since - 0.15) / 0.03)),
    };
  }
  // Quick start, then the lungs empty by their own recoil; nothing is left when the next breath begins.
  const out = (since - kInspiration) / (kBreath - kInspiration);
  const left = (1 - out) ** 4 * (1 + 4 * out);
  const outwards = (20 * out * (1 - out) ** 3) / (kBreath - kInspiration);
  const rise = 1 / (1 + Math.exp((0.12 - out) / 0.025));
  return { flow: -tidal * outwards, volume: tidal * left, expired: rise * (0.93 + 0.07 * out) };
}
