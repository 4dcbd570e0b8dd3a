import type { Calculations } from '../calculations/register-calculations';
import { registerCalculations } from '../calculations/register-calculations';
import { ScratchFile } from '../calculations/scratch-file';
import { registerExports } from '../exports/register-exports';
import { MemoryBudget } from '../memory-budget';
import { Pieces } from '../samples/pieces';
import { registerSamples } from '../samples/register-samples';
import { Stores } from '../samples/stores';
import type { Service } from '../service';
import { Files } from '../storage/files';
import { registerFiles } from '../storage/register-files';
import type { FromFiles, Sampled } from './messages';

/** For everything that the service keeps although it could read or make it again. */
const kMemory = 256e6;

/**
 * The half of the service that waits for drives: it has the files and all samples, and computes from them. What devices sample is
 * handed over to it by the other half, which has a thread of its own in the running program.
 */
export class FilesHalf {
  readonly files: Files;
  readonly stores: Stores;
  readonly calculations: Calculations;
  private readonly scratch: ScratchFile;

  constructor(
    private readonly service: Service,
    private readonly tell: (message: FromFiles) => void,
  ) {
    const memory = new MemoryBudget(kMemory);
    this.scratch = new ScratchFile(memory, () => false);
    this.stores = new Stores(this.scratch);
    this.files = new Files(service, this.stores, memory, tell);
    registerFiles(service, this.files);
    const pieces = new Pieces(this.stores);
    registerSamples(service, this.stores, pieces);
    this.calculations = registerCalculations(service, this.stores, pieces, memory);
    registerExports(service, this.files, this.calculations);

    service.clock.every(1000, () => this.files.writeSamples());
    service.onPageGone(() => {
      this.stores.closeAllMemory();
      this.files.leaveAll();
    });
  }

  /** A failure ends the run that it belongs to; the others go on. */
  take(message: Sampled): void {
    try {
      this.carryOut(message);
    } catch (error) {
      const { message: reason, stack } = error as Error;
      this.service.log(`${message.kind}: ${stack}`);
      this.tell({ kind: 'not written', store: message.store, message: reason });
    }
  }

  private carryOut(message: Sampled): void {
    const store = this.stores.get(message.store);
    if (message.kind === 'why not to begin') {
      const { question } = message;
      this.tell({ kind: 'why not to begin', question, refusal: this.files.whyNotToBegin(store.number) });
    } else if (message.kind === 'hold') store.hold();
    else if (message.kind === 'let go') store.letGo();
    else if (message.kind === 'samples') store.append(message.counts, message.items);
    else if (message.kind === 'comment') this.files.takeComment(store.number, message.comment);
    else if (message.kind === 'end block') store.end();
    else if (message.kind === 'write samples') this.files.writeEnd(store.number);
    else if (message.kind === 'begin block') {
      store.begin(message.block, message.isRecorded);
      const lastingWarning = this.files.lastingWarning(store.number);
      if (lastingWarning) {
        this.tell({ kind: 'warning', store: store.number, message: lastingWarning, takesBack: undefined });
      }
    }
  }

  close(): void {
    this.calculations.close();
    this.files.closeAll();
    this.scratch.close();
  }
}
