import type { Path } from 'shell/host/host';
import type { Dialogs } from 'shell/page/shell';

/** `errorBox: true` closes the box. A file dialog is cancelled by an empty list or `undefined`. */
export type ScriptedAnswer =
  { messageBox: number } | { errorBox: true } | { openFile: readonly Path[] } | { saveFile: Path | undefined };

/**
 * Dialogs for tests, answered in the order given. A dialog without an answer throws with its title, and `finish`, to be
 * called at the test's end, throws for answers left over. `shown` lists the titles and texts of what was asked.
 */
export function scriptedDialogs(
  answers: readonly ScriptedAnswer[],
): Dialogs & { readonly shown: readonly string[]; finish(): void } {
  const waiting = [...answers];
  const shown: string[] = [];
  const troubles: string[] = [];

  const next = <Kind extends string>(kind: Kind, text: string): Extract<ScriptedAnswer, Record<Kind, unknown>> => {
    shown.push(text);
    const answer = waiting[0];
    if (!answer || !(kind in answer)) {
      const trouble = `No answer was given for the ${kind} dialog "${text}".`;
      troubles.push(trouble); // the code under test may swallow the error
      throw new Error(trouble);
    }
    waiting.shift();
    return answer as Extract<ScriptedAnswer, Record<Kind, unknown>>;
  };

  return {
    shown,
    isOpen: false,
    async messageBox({ title, message }) {
      return next('messageBox', `${title}: ${message}`).messageBox;
    },
    async errorBox(title, message) {
      next('errorBox', `${title}: ${message}`);
    },
    async openFile({ title = 'Open' }) {
      return { filePaths: [...next('openFile', title).openFile] };
    },
    async saveFile({ title = 'Save' }) {
      const { saveFile } = next('saveFile', title);
      return saveFile === undefined ? {} : { filePath: saveFile };
    },
    finish() {
      for (const answer of waiting) troubles.push(`No dialog asked for ${JSON.stringify(answer)}.`);
      if (troubles.length > 0) throw new Error(troubles.join('\n'));
    },
  };
}
