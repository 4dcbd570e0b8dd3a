import type { DropNeeds } from 'shell/page/drops/install-drops';
import type { Messages } from 'shell/page/shell';

let lastDrop = 0;

/** The browser tells only the main process where dropped files lie, which finds them in the page under a global name. */
export const findDroppedFiles = (messages: Messages): Omit<DropNeeds, 'dialogs'> => ({
  pathsOf: async files => {
    const name = `__droppedFiles${++lastDrop}`;
    const names = globalThis as unknown as Record<string, unknown>;
    names[name] = files;
    try {
      const paths = (await messages.request('dropped-paths', name)) as string[];
      return paths.map(path => path || undefined);
    } finally {
      delete names[name];
    }
  },
  store: async file => {
    const response = await fetch(`/drop?name=${encodeURIComponent(file.name)}`, { method: 'POST', body: file });
    if (!response.ok) throw new Error(`“${file.name}” could not be stored.`);
    return response.text();
  },
});
