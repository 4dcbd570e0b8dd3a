// @vitest-environment jsdom
import { screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, test } from 'vitest';
import { preparePageForPopups } from '../testing/prepare-page-for-popups';
import { renderInTheme } from '../testing/render-in-theme';
import { isSomethingTyped } from '../typed-text';
import { Tags, type TagsProps } from './tags';
import type { UITag } from './ui-tag';

preparePageForPopups();

const tags = (...names: string[]): UITag[] =>
  names.map((name, index) => ({ id: String(index), name, type: 'GENERAL' }));

/** Types into the field; answers the names of what was added, and the places of what was deleted. */
async function type(keys: string, props: Partial<TagsProps> = {}) {
  const added: string[] = [];
  const deleted: number[] = [];
  const view = renderInTheme(
    <>
      <Tags tags={[]} {...props} onAdd={({ name }) => added.push(name)} onDelete={index => deleted.push(index)} />
      <button type="button">Next</button>
    </>,
  );
  const field = screen.getByRole<HTMLInputElement>('combobox');
  await userEvent.click(field);
  if (keys) await userEvent.keyboard(keys);
  const offered = screen.queryAllByRole('option').map(({ textContent }) => textContent);
  return { ...view, added, deleted, offered, field };
}

test.each<[string, string, Partial<TagsProps>, string[]]>([
  ['a new tag comes before one in other capitals', 'foo{Enter}', { suggestedTags: tags('Foo', 'Bar') }, ['foo']],
  ['Down takes the next one', 'foo{ArrowDown}{Enter}', { suggestedTags: tags('Foo', 'Bar') }, ['Foo']],
  ['the highlighted one wins over an equal one', 'Foo{Tab}', { suggestedTags: tags('Foo bar', 'Foo') }, ['Foo bar']],
  ['nothing offered', 'new{Enter}', {}, ['new']],
  ['Up from the first goes to the last', 'a{ArrowUp}{Enter}', { suggestedTags: () => tags('ab', 'ac') }, ['ac']],
  ['new tags not allowed', 'zzz{Enter}', { suggestedTags: tags('ab'), allowNew: false }, []],
  ['no blanks alone', '  {Enter}', {}, []],
  ['Escape drops the text', 'fo{Escape}{Enter}', { suggestedTags: tags('Foo') }, []],
])('%s', async (_name, keys, props, expected) => {
  expect((await type(keys, props)).added).toEqual(expected);
});

test('those with a word that begins with the text are offered, six at most, as text', async () => {
  const suggestedTags = tags('Banana', 'Anne', 'Big ant', 'an <b>', 'an1', 'an2', 'an3', 'an4');
  const { offered, unmount } = await type('an', { suggestedTags });
  expect(offered).toEqual(['an', 'Anne', 'Big ant', 'an <b>', 'an1', 'an2']);
  unmount();
  expect((await type('a+', { suggestedTags: tags('aaa', 'x a+b'), allowNew: false })).offered).toEqual(['x a+b']);
});

test('the mouse takes one without taking the focus', async () => {
  const { added, field } = await type('fo', { suggestedTags: tags('Foo') });
  await userEvent.click(screen.getByRole('option', { name: 'Foo' }));
  expect([added, document.activeElement, field.value]).toEqual([['Foo'], field, '']);
});

test('Backspace deletes the last tag once the field is empty, by a press of its own', async () => {
  const { deleted } = await type('xy{Backspace>5/}', { tags: tags('a', 'b') });
  expect(deleted).toEqual([]);
  await userEvent.keyboard('{Backspace}');
  expect(deleted).toEqual([1]);
});

test.each<[string, Partial<TagsProps>, string[]]>([
  ['leaves its text', {}, ['rest']],
  ['drops what is not allowed', { allowNew: false, suggestedTags: tags('other') }, []],
])('a field that goes away %s', async (_name, props, expected) => {
  const { added, unmount } = await type('rest', props);
  unmount();
  expect(added).toEqual(expected);
});

test('an owner that removes the field when it hears of a tag hears of it once', async () => {
  const added: string[] = [];
  const { unmount } = renderInTheme(
    <Tags
      tags={[]}
      onAdd={({ name }) => {
        added.push(name);
        unmount();
      }}
    />,
  );
  await userEvent.type(screen.getByRole('combobox'), 'rest{Enter}');
  expect(added).toEqual(['rest']);
});

test('an untouched field that goes away adds nothing', async () => {
  const { added, unmount } = await type('', { suggestedTags: tags('', 'Foo') });
  unmount();
  expect(added).toEqual([]);
});

test('leaving the field adds as Enter does', async () => {
  const { added } = await type('fo', { suggestedTags: tags('Foo'), allowNew: false });
  await userEvent.click(screen.getByRole('button', { name: 'Next' }));
  expect(added).toEqual(['Foo']);
});

test('says that nothing fits, but not of a tag that is there already', async () => {
  renderInTheme(<Tags tags={tags('rat')} suggestedTags={tags('drug')} allowNew={false} />);
  const said: unknown[] = [];
  for (const text of ['dr', 'x', '{Backspace}{Backspace}{Backspace}rat']) {
    await userEvent.type(screen.getByRole('combobox'), text);
    said.push(screen.queryByRole('status')?.textContent);
  }
  expect(said).toEqual([undefined, 'No tag has this name.', undefined]);
});

test('a tag that fitted none leaves alone, once it is corrected, what was changed beside it', async () => {
  let settings = { tag: '', end: 1 };
  const element = () => {
    const shown = settings;
    const add = ({ name }: { name: string }) => {
      settings = { ...shown, tag: name };
    };
    return <Tags tags={[]} suggestedTags={tags('drug')} allowNew={false} onAdd={add} />;
  };
  const { rerender } = renderInTheme(element());
  await userEvent.type(screen.getByRole('combobox'), 'drx');
  await userEvent.tab(); // keeps the text
  settings = { ...settings, end: 7 };
  rerender(element());
  await userEvent.type(screen.getByRole('combobox'), '{Backspace}{Enter}');
  expect(settings).toEqual({ tag: 'drug', end: 7 });
});

test('who types a tag is typing, until the tag is added', async () => {
  await type('fo', { allowNew: true });
  const before = isSomethingTyped();
  await userEvent.keyboard('{Enter}');
  expect([before, isSomethingTyped()]).toEqual([true, false]);
});
