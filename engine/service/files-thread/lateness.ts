import type { Clock } from '../clock';

/** Milliseconds of commits for which something may wait before somebody is told. */
const kPatience = 3000;
/** For so long they must have kept up before that is over: a slow drive is late again and again. */
const kEvenAgain = 60_000;

/** Of what was handed over and is not taken yet. */
interface Waiting {
  /** What commits had taken by then. */
  since: number;
  bytes: number;
}

/** Knows how far the files are behind, and says once that they are, with the file that is being written. */
export class Lateness {
  private readonly waiting: Waiting[] = [];
  bytesWaiting = 0;
  private file: string | undefined;
  /** Milliseconds that commits have taken, but for the one that is under way. */
  private inCommits = 0;
  private begunAt: number | undefined;
  private told: string | undefined;
  private lateAt = Number.NEGATIVE_INFINITY;

  /** `tell` gets nothing when they have kept up for a while. */
  constructor(
    private readonly clock: Clock,
    private readonly tell: (file: string | undefined) => void,
  ) {
    clock.every(1000, () => this.look());
  }

  get isBehind(): boolean {
    return this.waiting.length > 0;
  }

  handedOver(bytes: number): void {
    this.waiting.push({ since: this.timeOfDrives, bytes });
    this.bytesWaiting += bytes;
  }

  taken(messages: number): void {
    for (const { bytes } of this.waiting.splice(0, messages)) this.bytesWaiting -= bytes;
  }

  /** The file that is about to be written, or nothing when it is. */
  at(file: string | undefined): void {
    this.inCommits = this.timeOfDrives;
    this.begunAt = file === undefined ? undefined : this.clock.now();
    this.file = file ?? this.file;
  }

  /** It stands still while the files' thread does something else, as when it computes. */
  private get timeOfDrives(): number {
    return this.inCommits + (this.begunAt === undefined ? 0 : this.clock.now() - this.begunAt);
  }

  private look(): void {
    const now = this.clock.now();
    const [oldest] = this.waiting;
    if (oldest && this.timeOfDrives - oldest.since > kPatience) this.lateAt = now;
    const isLate = now - this.lateAt < (this.told === undefined ? kPatience : kEvenAgain);
    if (isLate === (this.told !== undefined)) return;
    this.told = isLate ? this.file : undefined;
    this.tell(this.told);
  }
}
