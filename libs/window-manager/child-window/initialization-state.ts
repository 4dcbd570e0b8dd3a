import { getShell } from 'shell/page/current-shell';
import { ChildWindowInitilizationState, kChildWindowInitilizationStatePrefix } from '../proxy-protocol';

export const getNoValidStateError = (): Error => new Error('This window was opened without a valid start state.');

/** What the main window wants this child window to show. */
export function getInitializationState(): ChildWindowInitilizationState {
  const argument = getShell().arguments.find(text => text.startsWith(kChildWindowInitilizationStatePrefix));
  if (argument === undefined) throw getNoValidStateError();
  const json = decodeURIComponent(argument.slice(kChildWindowInitilizationStatePrefix.length));
  const state = ChildWindowInitilizationState.safeParse(JSON.parse(json));
  if (!state.success) throw getNoValidStateError();
  return state.data;
}
