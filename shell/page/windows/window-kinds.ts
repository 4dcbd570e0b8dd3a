/** The kinds of child windows: their pages, and sizes of their content in pixels. */
export interface WindowKind {
  page: string;
  /** Works on models of the main window; all others are fed with data records. */
  isProxied: boolean;
  width: number;
  height: number;
  minWidth: number;
  minHeight: number;
}

export const proxiedKind: WindowKind = {
  page: '/child-window.html',
  isProxied: true,
  width: 520,
  height: 700,
  minWidth: 232,
  minHeight: 120,
};

export const fedKinds: ReadonlyMap<string, WindowKind> = new Map([
  ['readout', { page: '/readout.html', isProxied: false, width: 260, height: 140, minWidth: 120, minHeight: 60 }],
  [
    'time-readout',
    { page: '/time-readout.html', isProxied: false, width: 420, height: 110, minWidth: 160, minHeight: 50 },
  ],
]);
