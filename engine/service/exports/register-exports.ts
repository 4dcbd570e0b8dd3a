import { ZorbelError } from 'engine/protocol/error';
import {
  ExportFormat,
  kCancelExport,
  kExport,
  kExportProgress,
  kImportRecording,
  kPackFiles,
  kSaveRecording,
  kTextOf,
} from 'engine/protocol/export-messages';
import { writeZip } from 'shell/host/zip';
import type { Calculations } from '../calculations/register-calculations';
import type { Service } from '../service';
import type { Files } from '../storage/files';
import { describe } from '../storage/may-write';
import { CancelledError } from '../workers/work';
import { refuseWithoutRows } from './export-samples';
import type { ExportJob } from './run-export';

/** Exports and imports. Each export has a thread of its own, since it may take minutes. */
export function registerExports(
  service: Service,
  files: Files,
  { withThread }: Pick<Calculations, 'withThread'>,
): void {
  const running = new Map<number, AbortController>();

  /** Until it is over the page can cancel it by its number. */
  const cancellable = async (id: number, work: (signal: AbortSignal) => Promise<unknown>) => {
    const run = new AbortController();
    running.set(id, run);
    try {
      await work(run.signal);
      return { isCancelled: false };
    } catch (error) {
      if (error instanceof CancelledError) return { isCancelled: true };
      throw error;
    } finally {
      running.delete(id);
    }
  };
  const exportSamples = async (job: ExportJob, signal?: AbortSignal, tellProgress = (_progress: number) => {}) => {
    refuseWithoutRows(job.sections);
    return withThread(async calculator => {
      throwIfCancelled(signal);
      calculator.onProgress = tellProgress;
      signal?.addEventListener('abort', () => calculator.cancel());
      return (await calculator.do({ kind: 'export', job })) as string;
    });
  };

  service.answer(kExport, ({ id, ...job }) =>
    cancellable(id, signal => exportSamples(job, signal, progress => service.send(kExportProgress, { id, progress }))),
  );
  service.answer(kTextOf, ({ section, hasDecimalComma }) =>
    exportSamples({ format: ExportFormat.kText, sections: [section], hasDecimalComma }),
  );
  service.answer(kPackFiles, ({ id, path, files: packed }) =>
    cancellable(id, signal =>
      withThread(async calculator => {
        const progress = (share: number) => service.send(kExportProgress, { id, progress: share });
        const copy = (file: string, target: string) => files.copyIfOpen(file, target, calculator, signal);
        try {
          await writeZip(path, packed, { progress, cancelled: () => signal.aborted }, copy);
          throwIfCancelled(signal);
        } catch (error) {
          if (error instanceof CancelledError) throw error;
          const { path: source, message } = error as NodeJS.ErrnoException;
          if (source !== undefined && source !== path) throw new ZorbelError(`${source}: ${message}`, 'UNREADABLE');
          throw describe(error, path);
        }
      }),
    ),
  );
  service.take(kCancelExport, ({ id }) => running.get(id)?.abort());
  service.onPageGone(() => {
    for (const run of running.values()) run.abort();
  });

  service.answer(kSaveRecording, ({ file, path, structure, withData, needed }) =>
    withThread(async calculator => {
      await files.copy(file, path, calculator, { extract: { structure, needed: withData ? needed : undefined } });
      return undefined;
    }),
  );
  service.answer(kImportRecording, ({ folder, path, name }) => files.importRecording(folder, path, name));
}

function throwIfCancelled(signal: AbortSignal | undefined): void {
  if (signal?.aborted) throw new CancelledError();
}
