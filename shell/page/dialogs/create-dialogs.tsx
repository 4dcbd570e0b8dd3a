import { Fragment, type ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import type { Host, Path } from 'shell/host/host';
import type { Dialogs } from 'shell/page/shell';
import type { FileChoice, FileDialogRequest } from './file-dialog-model';
import { MessageBoxDialog } from './message-box';

export interface DialogNeeds {
  /** The main page's "shell-dialogs". */
  element: HTMLElement;
  host: Host;
  /** Raises the main window when the focus is in another window of the program, and never over other programs. */
  comeToFront(): void;
  /** Stores where the user chose last, for the next run. */
  keepFolder(purpose: 'open' | 'save', folder: Path): void;
}

interface Request {
  draw(): ReactNode;
  fail(error: unknown): void;
}

/**
 * The program's dialogs, drawn in the main window. One shows at a time, the others wait their turn. The rest of the page
 * is inert meanwhile but goes on working, so whoever asks must look again when the answer comes.
 */
export function createDialogs({ element, host, comeToFront, keepFolder }: DialogNeeds): Dialogs {
  const root = createRoot(element, {
    // A dialog that cannot be drawn must not leave its asker waiting, nor the keys to itself.
    onUncaughtError: error => {
      requests.shift()?.fail(error);
      draw();
    },
  });
  const requests: Request[] = [];
  const lastFolders = { ...host.facts.lastFolders };
  let count = 0;

  const draw = () => root.render(requests[0]?.draw());

  const ask = <Answer,>(view: (answer: (value: Answer) => void) => ReactNode): Promise<Answer> =>
    new Promise((resolve, reject) => {
      const key = `${++count}`;
      const request: Request = {
        fail: reject,
        draw: () => (
          <Fragment key={key}>
            {view(value => {
              const at = requests.indexOf(request);
              if (at < 0) return; // answered already
              requests.splice(at, 1);
              flushSync(draw); // the focus is back in its place before the answer arrives
              if (requests.length > 0) comeToFront();
              resolve(value);
            })}
          </Fragment>
        ),
      };
      requests.push(request);
      if (requests.length > 1) return;
      comeToFront();
      draw();
    });

  const askForFiles = async (dialog: FileDialogRequest): Promise<Path[]> => {
    // Loaded at the first use: the program starts without it.
    const { FileDialogView } = await import('./file-dialog');
    const choice = await ask<FileChoice | undefined>(answer => (
      <FileDialogView request={dialog} host={host} lastFolder={lastFolders[dialog.purpose]} onAnswer={answer} />
    ));
    if (!choice) return [];
    lastFolders[dialog.purpose] = choice.folder;
    keepFolder(dialog.purpose, choice.folder);
    return choice.paths;
  };

  return {
    get isOpen() {
      return requests.length > 0;
    },
    messageBox: box => ask<number>(answer => <MessageBoxDialog box={box} onAnswer={answer} />),
    async errorBox(title, message) {
      const box = { type: 'error' as const, title, message, buttons: ['OK'] };
      await ask<number>(answer => <MessageBoxDialog box={box} onAnswer={answer} />);
    },
    async openFile(dialog) {
      return { filePaths: await askForFiles({ ...dialog, purpose: 'open' }) };
    },
    async saveFile(dialog) {
      const [filePath] = await askForFiles({ ...dialog, purpose: 'save' });
      return filePath === undefined ? {} : { filePath };
    },
  };
}
