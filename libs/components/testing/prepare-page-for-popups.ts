/** For tests of views that open popups: call it once at the top of the file. */
import { cleanup } from '@testing-library/react';
import { afterEach, beforeEach, vi } from 'vitest';

export function preparePageForPopups(): void {
  beforeEach(() => {
    vi.stubGlobal(
      'ResizeObserver',
      class {
        observe() {}
        disconnect() {}
      },
    );
    document.body.innerHTML = '<div id="portal"></div>';
  });
  afterEach(() => {
    cleanup();
    vi.unstubAllGlobals();
  });
}
