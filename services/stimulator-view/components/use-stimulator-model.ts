import type { Recording } from 'libs/varn-recordings/recording';
import { useEffect, useReducer } from 'react';
import type { StimulatorModel } from '../stimulator-model';

export interface HoldsStimulatorModels {
  hasUnreadableStimulator(recording: Recording): boolean;
  findStimulatorModel(recording: Recording): StimulatorModel | undefined;
  createStimulatorModelIfNeeded(recording: Recording): StimulatorModel;
}

/**
 * A recording of an earlier version gets its model when it is first shown, after the drawing: it is a change. The host answers
 * everything, since a child window has only stand-ins of the recording and of what it carries.
 */
export function useStimulatorModel(
  host: HoldsStimulatorModels | undefined,
  recording: Recording | undefined,
): StimulatorModel | 'unreadable' | undefined {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const isUnreadable = recording !== undefined && host?.hasUnreadableStimulator(recording);
  const model = isUnreadable ? 'unreadable' : recording && host?.findStimulatorModel(recording);
  useEffect(() => {
    if (!host || !recording || model) return;
    host.createStimulatorModelIfNeeded(recording);
    redraw();
  }, [host, recording?.id, model === undefined]);
  return model;
}
