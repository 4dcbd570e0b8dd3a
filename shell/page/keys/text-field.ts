const untypedInputs = new Set(['button', 'checkbox', 'color', 'file', 'image', 'radio', 'range', 'reset', 'submit']);

/** The text field in which the event happened. It may belong to another window, and so to other classes than ours. */
export function textFieldOf(event: Event): HTMLElement | undefined {
  const element = event.composedPath()[0] as HTMLElement | undefined;
  const isField =
    element?.tagName === 'TEXTAREA' ||
    (element?.tagName === 'INPUT' && !untypedInputs.has((element as HTMLInputElement).type)) ||
    element?.isContentEditable;
  return isField ? element : undefined;
}
