import type { PointerEvent } from 'react';

export const kSecondaryButton = 2;

/**
 * Whether a press may choose, drag or connect something. One on a field or button is for that alone, and popups belong to a
 * node only for React, which hands their events on.
 */
export function isPressOnDiagram({ button, currentTarget, target }: PointerEvent): boolean {
  const pressed = target as Element;
  return (
    button !== kSecondaryButton &&
    currentTarget.contains(pressed) &&
    pressed.closest('input, textarea, select, button') === null
  );
}
