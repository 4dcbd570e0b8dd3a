import { randomUUID } from 'node:crypto';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { kCalculatedStore } from 'engine/protocol/calculation-messages';
import type { PieceRef } from 'engine/protocol/sample-messages';
import { toBytes } from '../samples/chunk-cache';
import type { SampleAccess } from '../workers/work';

const kMostAtOnce = 1_048_576;

/**
 * Samples for a writer that reads all signals of a block side by side. Results of calculations need not all be there at once, so
 * those of one signal after the other are copied into a file beside the export.
 */
export class CopiedResults implements Pick<SampleAccess, 'read'> {
  private readonly copies = new Map<PieceRef, { at: number; first: number }>();
  private readonly path: string;
  private file: number | undefined;
  private end = 0;

  /** Without a target, as for a short text that is copied, they lie among the temporary files. */
  constructor(
    private readonly access: SampleAccess,
    target: string | undefined,
  ) {
    this.path = `${target ?? path.join(os.tmpdir(), `varnel-tarvix-${randomUUID()}`)}.samples.tmp`;
  }

  /** Of recorded samples there is no need. Those of the block before are not read any more. */
  async copy(signals: readonly { piece: PieceRef | undefined; first: number; end: number }[]): Promise<void> {
    this.copies.clear();
    this.end = 0;
    for (const { piece, first, end } of signals) {
      if (piece?.store !== kCalculatedStore) continue;
      await this.access.need(piece);
      this.copies.set(piece, { at: this.end, first });
      const room = new Float32Array(Math.min(kMostAtOnce, end - first));
      for (let at = first; at < end; at += room.length) {
        const samples = room.subarray(0, end - at);
        this.access.read(piece, at, samples, end);
        this.write(toBytes(samples));
      }
    }
  }

  read(piece: PieceRef, first: number, into: Float32Array, certain?: number): void {
    const copy = this.copies.get(piece);
    if (copy) fs.readSync(this.open(), toBytes(into), 0, into.byteLength, copy.at + 4 * (first - copy.first));
    else this.access.read(piece, first, into, certain);
  }

  close(): void {
    if (this.file === undefined) return;
    fs.closeSync(this.file);
    fs.rmSync(this.path, { force: true });
  }

  private write(bytes: Uint8Array): void {
    // A drive that is nearly full takes a part, and says so only the next time.
    for (let done = 0; done < bytes.length; ) {
      done += fs.writeSync(this.open(), bytes, done, bytes.length - done, this.end + done);
    }
    this.end += bytes.length;
  }

  private open(): number {
    this.file ??= fs.openSync(this.path, 'w+', 0o600);
    return this.file;
  }
}
