export interface SegmentMarker {
  /** Counted from the start of the stimulus. */
  sample: number;
  name: string;
}

const kMostInSecond = 20;

/** The starts of segments that ask for a comment. Fast trains would bury a recording in them, so each second has a limit. */
export class SegmentMarkers {
  private markers: SegmentMarker[] = [];
  private second = -1;
  private inSecond = 0;

  constructor(private readonly samplesPerSec: number) {}

  add(sample: number, name: string): void {
    const second = Math.floor(sample / this.samplesPerSec);
    if (second !== this.second) {
      this.second = second;
      this.inSecond = 0;
    }
    if (this.inSecond++ < kMostInSecond) this.markers.push({ sample, name });
  }

  /** Those added since the last call. */
  take(): SegmentMarker[] {
    const { markers } = this;
    this.markers = [];
    return markers;
  }
}
