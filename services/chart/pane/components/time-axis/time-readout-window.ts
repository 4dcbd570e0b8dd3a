/** The window with the time at the cursor. The service that has it stands above the chart and gives the way to it as it loads. */
export interface TimeReadoutWindow {
  readonly isOpen: boolean;
  createTimeReadout(): unknown;
  closeTimeReadoutWindow(isByProgram: boolean): unknown;
}

type FindWindow = (project: object) => TimeReadoutWindow | undefined;

let find: FindWindow | undefined;

/** The returned function brings the way before back. */
export function setTimeReadoutWindowAccess(access: FindWindow | undefined): () => void {
  const before = find;
  find = access;
  return () => {
    find = before;
  };
}

export const getTimeReadoutWindowAccess = (): FindWindow | undefined => find;
