/*
 * Plays a short script through the scripted dialogs, including a call that does not match.
 */
import { expect, it } from 'vitest';
import { scriptedDialogs } from './scripted-dialogs';

it('answers in order, and fails for a dialog without an answer or an answer without a dialog', async () => {
  const dialogs = scriptedDialogs([{ messageBox: 1 }, { saveFile: '/a.csv' }, { errorBox: true }]);
  expect(await dialogs.messageBox({ type: 'info', title: 'Sure', message: 'Really?', buttons: ['A', 'B'] })).toBe(1);
  expect(await dialogs.saveFile({})).toEqual({ filePath: '/a.csv' });
  // The refused call does not use up the waiting `errorBox` answer, which `finish` therefore
  // reports as left over.
  await expect(dialogs.openFile({ title: 'Import' })).rejects.toThrow('"Import"');
  expect(() => dialogs.finish()).toThrow('No dialog asked for {"errorBox":true}');
});
