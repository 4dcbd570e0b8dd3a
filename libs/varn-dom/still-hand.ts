/** In pixels. */
const kStill = 4;

/** Whether a hand that has gone this far since it pressed still means to click. Only beyond that it drags. */
export const isStill = (dx: number, dy: number): boolean => Math.hypot(dx, dy) <= kStill;
