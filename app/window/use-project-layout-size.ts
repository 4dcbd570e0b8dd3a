/*
 * Follows the window's size and passes it to the layout of the open project. The first call that
 * finds a ready app and a project sizes the layout directly and creates a Resizer; later events go
 * through that Resizer, and a timer ends the resize once they stop. A change of readiness drops
 * the Resizer, so that the next one belongs to the project open by then.
 */
import type { Dimensions } from 'libs/varn-layout/layout-rules';
import { Resizer } from 'libs/varn-layout/resizer';
import { getProject } from 'libs/varn-project/project-access';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { reaction } from 'mobx';
import { useLayoutEffect } from 'react';

const kEndResizeTimeoutMs = 200;

/** Keeps the open project's layout as large as the content of the window below the menu bar. */
export function useProjectLayoutSize(): void {
  useLayoutEffect(() => {
    let resizer: Resizer | undefined;
    let timer: ReturnType<typeof setTimeout> | undefined;

    const finish = () => {
      clearTimeout(timer);
      timer = undefined;
      resizer?.finishResize();
    };
    const resize = () => {
      const project = getProject();
      if (!resizer && project && getUIStore()?.appReady) {
        const { w, h } = contentSize();
        project.layout.resize(w, h);
        resizer = new Resizer(project.layout);
        return;
      }
      resizer?.requestResize(contentSize);
      clearTimeout(timer);
      // Each event starts the wait anew: events at 0, 150 and 300 ms lead to one finish at 500 ms.
      timer = setTimeout(finish, kEndResizeTimeoutMs);
    };

    // The next project's layout has a size of its own until it is shown.
    const stopFollowing = reaction(
      () => getUIStore()?.appReady,
      isReady => {
        // Ends a running resize on the old layout before letting go of it, and clears the timer,
        // which could otherwise fire for the next one.
        finish();
        resizer = undefined;
        if (isReady) resize();
      },
      { fireImmediately: true },
    );
    window.addEventListener('resize', resize);
    return () => {
      window.removeEventListener('resize', resize);
      stopFollowing();
      finish();
    };
  }, []);
}

function contentSize(): Dimensions {
  // The fallback applies only where the element is missing; a width of 0 is kept.
  const place = document.getElementById('reactMain');
  return { w: place?.clientWidth ?? window.innerWidth, h: place?.clientHeight ?? window.innerHeight };
}
