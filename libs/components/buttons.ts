/** How fast buttons fade that show only under the pointer. */
export const TRANSITION_IN = '100ms';
export const TRANSITION_OUT = '500ms';
