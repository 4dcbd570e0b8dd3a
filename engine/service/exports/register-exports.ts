import {
  ExportFormat,
  kCancelExport,
  kExport,
  kExportProgress,
  kImportRecording,
  kSaveRecording,
  kTextOf,
} from 'engine/protocol/export-messages';
import type { Pieces } from '../samples/pieces';
import type { Service } from '../service';
import type { Files } from '../storage/files';
import type { Calculator } from '../workers/thread-worker';
import { CancelledError } from '../workers/work';
import type { MakeCalculator } from '../workers/worker-pool';
import type { ExportJob } from './run-export';

/** Exports and imports. Each export has a thread of its own, since it may take minutes. */
export function registerExports(service: Service, files: Files, pieces: Pieces, make: MakeCalculator): void {
  const running = new Map<number, Calculator>();

  const run = async (job: ExportJob, id?: number): Promise<string> => {
    const blocks = job.sections.flatMap(section => section.blocks);
    const calculator = make(() => {});
    if (id !== undefined) {
      calculator.onProgress = progress => service.send(kExportProgress, { id, progress });
      running.set(id, calculator);
    }
    try {
      await pieces.whenComputed(blocks.flatMap(({ channels }) => channels.flatMap(({ signal }) => signal.piece ?? [])));
      if (id !== undefined && !running.has(id)) throw new CancelledError();
      return (await calculator.do({ kind: 'export', job })) as string;
    } finally {
      if (id !== undefined) running.delete(id);
      calculator.stop();
    }
  };
  const cancel = (id: number) => {
    running.get(id)?.cancel();
    running.delete(id);
  };

  service.answer(kExport, async ({ id, ...job }) => {
    try {
      await run(job, id);
      return { isCancelled: false };
    } catch (error) {
      if (error instanceof CancelledError) return { isCancelled: true };
      throw error;
    }
  });
  service.take(kCancelExport, ({ id }) => cancel(id));
  service.answer(kTextOf, ({ section }) => run({ format: ExportFormat.kText, sections: [section] }));
  service.onPageGone(() => {
    for (const id of [...running.keys()]) cancel(id);
  });

  service.answer(kSaveRecording, save => files.saveRecording(save).then(() => undefined));
  service.answer(kImportRecording, ({ folder, path }) => files.importRecording(folder, path));
}
