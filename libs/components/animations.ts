/** How elements enter the page. */
import { kUIAnimationEnabled, kUIShortAnimationDuration } from 'app/theme/theme-interfaces';
import { css, keyframes } from 'libs/varn-styled-components';

export const fadeIn = keyframes`
  from { opacity: 0; }
  to { opacity: 1; }
`;
export const fadeInFromLeft = keyframes`
  from { opacity: 0; transform: translateX(-5%); }
  to { opacity: 1; transform: none; }
`;
export const fadeInFromRight = keyframes`
  from { opacity: 0; transform: translateX(5%); }
  to { opacity: 1; transform: none; }
`;

const grow = keyframes`
  from { opacity: 0; transform: scale(0); }
  to { opacity: 1; transform: none; }
`;
const fadeToDropZone = keyframes`
  from { opacity: 0; }
  to { opacity: 0.8; }
`;
const entries = { modal: grow, contextualMenu: fadeIn, dropZone: fadeToDropZone };

/** Any other type enters at once, as all do while animations are off. */
export function getAnimationCSSForElement(elementType: string, isEnabled: boolean = kUIAnimationEnabled) {
  if (!isEnabled) return 'animation: none;';
  if (!(elementType in entries)) return '';
  return css`animation: ${entries[elementType as keyof typeof entries]} ${kUIShortAnimationDuration}s 1;`;
}
