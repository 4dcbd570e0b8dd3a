import { kPackFiles } from 'engine/protocol/export-messages';
import type { Host } from 'shell/host/host';
import { ExportTask } from './export-task';

/** The host's `writeZip` for files that may be open: the engine packs each as it is at one moment. */
export const packFiles: Host['writeZip'] = async (path, files, run = {}) => {
  let timer: ReturnType<typeof setInterval> | undefined;
  try {
    await new Promise<void>((resolve, reject) => {
      const task = ExportTask.start(kPackFiles, { path, files: [...files] }, error =>
        error ? reject(error) : resolve(),
      );
      timer = setInterval(() => {
        run.progress?.(task.progress, files.length, files.length);
        if (run.cancelled?.()) task.tryCancel();
      }, 100);
    });
  } finally {
    clearInterval(timer);
  }
};
