// @vitest-environment jsdom
import { fireEvent, render, screen } from '@testing-library/react';
import { UIPersistentStoreImpl } from 'libs/varn-state/ui-persistent-store';
import { UIStore } from 'libs/varn-state/ui-store';
import { setUIStore } from 'libs/varn-state/ui-store-access';
import type { ReactNode } from 'react';
import { expect, test, vi } from 'vitest';
import { withSidebarProperties } from './with-sidebar-properties';

/**
 * The name of the inner function matters: the last expectation finds it again in displayName.
 */
const View = withSidebarProperties()(function Plot({ children }: { children: ReactNode }) {
  return <div>{children}</div>;
});

test('a press shows the properties of the innermost view that has some', () => {
  const store = new UIStore({ getProjectManager: () => undefined, getWindowManager: () => ({}) });
  // A press reaches the persistent store through optional chaining, so without one it would set
  // nothing and raise no error.
  store.setPersistent(new UIPersistentStoreImpl());
  setUIStore(store);
  const onSelected = vi.fn();
  render(
    <View propertiesViewId="outer" onSelected={onSelected}>
      outside
      <View propertiesViewId="inner">
        <View propertiesViewId="none" propertiesType="focus-only" isFocused>
          inside
        </View>
      </View>
    </View>,
  );
  // The focus-only box has no press handler, so the event bubbles to inner, which sets its id and
  // stops the event before outer can call onSelected.
  fireEvent.mouseDown(screen.getByText('inside'));
  expect(store.idOfActiveProperties).toBe('inner');
  expect(onSelected).not.toHaveBeenCalled();
  fireEvent.mouseDown(screen.getByText('outside'));
  expect(store.idOfActiveProperties).toBe('outer');
  expect(View.displayName).toBe('withSidebarProperties(Plot)');
});
