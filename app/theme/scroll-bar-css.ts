/** Style text for the scroll bars of the element it is added to. Without a size they are as wide as the browser likes. */
export function getScrollBarCss(track: string, thumb: string, hover: string, border: string, size?: number): string {
  const extent = size ? `${size}px` : 'auto';
  // A transparent border keeps the thumb off the track's edges.
  const gap = Math.round((size || 8) / 4);
  return `
    &::-webkit-scrollbar { -webkit-appearance: none; width: ${extent}; height: ${extent}; }
    &::-webkit-scrollbar-thumb {
      background-color: ${thumb}; background-clip: padding-box;
      border: ${gap}px solid transparent; border-radius: ${size || 8}px;
    }
    &::-webkit-scrollbar-thumb:hover { background-color: ${hover}; }
    &::-webkit-scrollbar-track { background: ${track}; border-left: 1px solid ${border}; }
    &::-webkit-scrollbar-corner { background: ${track}; }
  `;
}
