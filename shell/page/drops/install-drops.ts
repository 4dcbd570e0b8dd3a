import type { Path } from 'shell/host/host';
import { textFieldOf } from 'shell/page/keys/text-field';
import type { Dialogs } from 'shell/page/shell';

export interface DropNeeds {
  /** Where the files lie, in their order; `undefined` for one that came from a mail or a web page. */
  pathsOf(files: readonly File[]): Promise<readonly (Path | undefined)[]>;
  /** Writes such a file to the disk. */
  store(file: File): Promise<Path>;
  dialogs: Dialogs;
}

/** A dropped file as the listeners of the program know it. */
export type DroppedFile = File & { readonly path: Path };

/**
 * Gives the program's own listeners their dropped files with paths, which the browser keeps to itself: a drop is held
 * back, and sent to the same element again once the paths are known. No drop ever makes the window show a file or an
 * address. Without needs, as in child windows, files are refused. Call it before anything else listens for drops;
 * returns what ends it.
 */
export function installDrops(target: Window, needs?: DropNeeds): () => void {
  const sentAgain = new WeakSet<Event>();
  const takesFiles = () => needs !== undefined && !needs.dialogs.isOpen;

  const dragFiles = (event: DragEvent) => {
    if (!bringsFiles(event) || !event.dataTransfer) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = takesFiles() ? 'copy' : 'none';
  };
  const dropFiles = (event: DragEvent) => {
    if (sentAgain.has(event) || !bringsFiles(event)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    if (!needs || !takesFiles()) return;
    const files = [...(event.dataTransfer?.files ?? [])]; // gone when the event is over
    void locate(files, needs).then(located => {
      if (located.length === 0) return;
      const again = repeatDrop(event, located);
      sentAgain.add(again);
      const element = event.composedPath()[0] ?? event.target;
      const place = element instanceof Node && element.isConnected ? element : target.document.body;
      place.dispatchEvent(again);
    });
  };
  /** What no control has taken must not reach the browser either: it would open a dropped link. */
  const refuseRest = (event: DragEvent) => {
    if (event.defaultPrevented || textFieldOf(event)) return;
    event.preventDefault();
    if (event.type === 'dragover' && event.dataTransfer) event.dataTransfer.dropEffect = 'none';
  };

  // The page may change under the pointer just before the drop, and what lies there then hears of no other move.
  target.addEventListener('dragenter', dragFiles, true);
  target.addEventListener('dragover', dragFiles, true);
  target.addEventListener('drop', dropFiles, true);
  target.addEventListener('dragover', refuseRest);
  target.addEventListener('drop', refuseRest);
  return () => {
    target.removeEventListener('dragenter', dragFiles, true);
    target.removeEventListener('dragover', dragFiles, true);
    target.removeEventListener('drop', dropFiles, true);
    target.removeEventListener('dragover', refuseRest);
    target.removeEventListener('drop', refuseRest);
  };
}

function bringsFiles(event: DragEvent): boolean {
  return event.dataTransfer?.types.includes('Files') ?? false;
}

async function locate(files: readonly File[], { pathsOf, store, dialogs }: DropNeeds): Promise<DroppedFile[]> {
  const located: DroppedFile[] = [];
  try {
    const paths = await pathsOf(files);
    for (const [index, file] of files.entries()) {
      if (paths[index] === undefined && /\.vtxproj$/i.test(file.name)) {
        await dialogs.errorBox(
          'Open Project',
          `“${file.name}” came without its recordings. Save the whole project to a folder and open it from there.`,
        );
        continue;
      }
      const path = paths[index] ?? (await store(file));
      located.push(Object.defineProperty(file, 'path', { value: path, configurable: true }) as DroppedFile);
    }
  } catch (error) {
    const reason = error instanceof Error ? error.message : String(error);
    await dialogs.errorBox('Dropped files', `The dropped files could not be read.\n${reason}`);
    return [];
  }
  return located;
}

function repeatDrop(event: DragEvent, files: readonly File[]): DragEvent {
  const dataTransfer = new DataTransfer();
  for (const file of files) dataTransfer.items.add(file);
  const { clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey } = event;
  const place = { clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey };
  return new DragEvent('drop', { ...place, dataTransfer, bubbles: true, cancelable: true, composed: true });
}
