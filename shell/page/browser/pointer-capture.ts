/**
 * The browser lays a banner over the window whenever the pointer is locked. The pressed pointer is captured instead: its
 * events, with their movement, go on outside the element and the window, up to the edge of the screen.
 */
export function installPointerCapture(view: Window & typeof globalThis): void {
  let pressed: number | undefined;
  let captor: Element | undefined;

  const release = () => {
    if (captor && pressed !== undefined && captor.hasPointerCapture(pressed)) captor.releasePointerCapture(pressed);
    captor = undefined;
  };
  view.addEventListener(
    'pointerdown',
    event => {
      pressed = event.pointerId;
    },
    true,
  );
  for (const type of ['pointerup', 'pointercancel'] as const) {
    view.addEventListener(
      type,
      event => {
        if (event.pointerId !== pressed) return;
        pressed = undefined;
        captor = undefined;
      },
      true,
    );
  }
  view.Element.prototype.requestPointerLock = async function (this: Element) {
    if (pressed === undefined) return;
    captor = this;
    this.setPointerCapture(pressed);
  };
  view.Document.prototype.exitPointerLock = release;
}
