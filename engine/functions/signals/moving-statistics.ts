import { halfWindow, type MakeKernel } from './kernel';
import { DeviationWindow, ExtremesWindow, MeanWindow } from './sliding-window';
import { moving } from './smoothing';

/** MovingStatistic(Source, Statistic, Window) */
export const movingStatistic: MakeKernel = ([, statistic, seconds], { samplesPerSec }) => {
  const half = halfWindow(seconds as number, samplesPerSec);
  if (statistic === 'RMS') {
    const window = new MeanWindow(true);
    return moving(half, (x, _k, left, right) => {
      window.moveTo(x, left, right);
      return Math.sqrt(window.mean);
    });
  }
  if (statistic === 'Standard deviation') {
    const window = new DeviationWindow();
    return moving(half, (x, _k, left, right) => {
      window.moveTo(x, left, right);
      return window.deviation;
    });
  }
  const window = new ExtremesWindow();
  return moving(half, (x, _k, left, right) => {
    window.moveTo(x, left, right);
    if (statistic === 'Maximum') return window.max;
    return statistic === 'Minimum' ? window.min : window.max - window.min;
  });
};
