/*
 * Checks how `readCommandLine` turns words into files and options, and that words it cannot take
 * raise `WrongOption`.
 */
import { expect, test } from 'vitest';
import { readCommandLine, WrongOption } from './command-line';

/**
 * Relative words resolve against `/home/ada`. The `false` stands for a shipped build, in which
 * `--dev-server` is not among the known options and is refused like `--verbose`.
 */
const read = (...words: string[]) => readCommandLine(words, '/home/ada', false);

test('files are made absolute and file addresses are decoded', () => {
  expect(read('rat 1.qelproj', '/data/x.qelcht', 'file:///tmp/a%20b.zip').files).toEqual([
    '/home/ada/rat 1.qelproj',
    '/data/x.qelcht',
    '/tmp/a b.zip',
  ]);
});

test('options are read beside files', () => {
  expect(read('--headless', 'a', '--data=d', '--suppress-device-search', '--browser=/opt/chrome')).toEqual({
    files: ['/home/ada/a'],
    headless: true,
    data: '/home/ada/d',
    suppressDeviceSearch: true,
    browser: '/opt/chrome',
  });
});

test.each([
  ['an unknown option', '--verbose'],
  ['an option without its value', '--data'],
  ['the development server in a shipped build', '--dev-server=http://localhost:5173'],
  ['a file on another computer', 'file://server/share/a'],
])('%s is refused', (_, word) => {
  expect(() => read(word)).toThrow(WrongOption);
});
