// @vitest-environment jsdom
import { screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import { expect, test, vi } from 'vitest';
import { type Condition, conditionSatisfied } from './annotation-conditions';
import { ConditionList } from './condition-list';

test('a number with a decimal comma is met as it is meant', async () => {
  vi.spyOn(navigator, 'language', 'get').mockReturnValue('de');
  const metadataKey = { name: 'Amplitude', category: 'stimulator' } as const;
  let conditions: Condition[] = [{ target: 'metadata', metadataKey, test: 'equals', pattern: '' }];
  renderInTheme(
    <ConditionList
      conditions={conditions}
      update={changed => {
        conditions = changed;
      }}
    />,
  );
  await userEvent.type(screen.getByRole('textbox'), '1,250 V{Enter}');
  const metadata = { stimulator: { Amplitude: { prefixedValue: '1.25', units: 'V' } } };
  expect(conditions).toMatchObject([{ pattern: '1.250 V' }]);
  expect(conditionSatisfied(conditions[0], { name: '', tags: [], metadata })).toBe(true);
});
