/*
 * Checks that marks set before `onDeserializeComplete` come through it as the same entries, and
 * that an untouched map stays empty.
 */
import { expect, test } from 'vitest';
import { GroupDisplayOptions } from './group-display-options';

test('options that kept their own maps through the reading can be saved again', () => {
  const options = new GroupDisplayOptions();
  options.setGroupExpanded('Control', false);
  options.onDeserializeComplete();
  expect([...options.collapsed]).toEqual([['Control', true]]);
  expect([...options.disabled]).toEqual([]);
});
