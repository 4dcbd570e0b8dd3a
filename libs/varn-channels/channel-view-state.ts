/** The stored parts of a lane. */
import { LinearScaling } from 'libs/chart-dataset/linear-scaling';
import { map, object, Persistable, persistableClass, varnSerializable } from 'libs/persistence/index';
import { action, observable, observableRef, runInAction } from 'mobx';

/** In pixels. */
const kHighestScreen = 10_000;

@persistableClass('ChannelViewState')
export class ChannelViewState extends Persistable {
  /** Pixels. Absent until the lanes are laid out. */
  @varnSerializable() @observable accessor height: number | undefined;
  /** While only a part of the lanes is shown: its share of the window among all, or 0 if it was not laid out among them yet. */
  @varnSerializable() shareAmongAll: number | undefined;
  @varnSerializable() @observable accessor descriptorId = '';

  /** Nobody can drag a lane beyond the window. One that was stored so is laid out anew. */
  override onDeserializeComplete(): void {
    const { height, shareAmongAll: share } = this;
    const isPossible = typeof height === 'number' && height > 0 && height <= kHighestScreen;
    if (!isPossible) this.height = undefined;
    if (typeof share !== 'number' || !(share >= 0 && share < Number.POSITIVE_INFINITY)) this.shareAmongAll = undefined;
  }
}

@persistableClass('ChannelViewYState')
export class ChannelViewYState extends Persistable {
  /** By signal: how it fits into the lane where the lane's signals differ in their units. */
  @varnSerializable(map(object(LinearScaling))) readonly signalTransforms = observable.map<string, LinearScaling>([], {
    deep: false,
  });
  @varnSerializable(object(LinearScaling)) @observableRef accessor transform = new LinearScaling();
  /** The signal whose units the scale shows, where it has data. */
  @varnSerializable() @observable accessor activeSignalIndex = 0;

  /**
   * Signals that the program has brought into sight by itself, as they stand in `signalTransforms`; false once the lane's scale has
   * changed since.
   */
  @varnSerializable(map()) readonly fits = new Map<string, boolean>();
  /** The same of the lane's own scale. */
  @varnSerializable() isFitted = false;

  constructor(other?: ChannelViewYState) {
    super();
    if (other) this.setState(other);
  }

  clone(): ChannelViewYState {
    return new ChannelViewYState(this);
  }
  setState(other: ChannelViewYState): void {
    runInAction(() => {
      for (const [key, transform] of other.signalTransforms) this.signalTransforms.set(key, transform.clone());
      this.transform = other.transform.clone();
      this.activeSignalIndex = other.activeSignalIndex;
      for (const [key, isCurrent] of other.fits) this.fits.set(key, isCurrent);
      this.isFitted = other.isFitted;
    });
  }

  /** Whoever changes the scale chooses what is seen of each signal. */
  scaleWillChange(): void {
    this.isFitted = false;
    for (const key of this.fits.keys()) this.fits.set(key, false);
  }
  /** There are other data now. What somebody has chosen stays. */
  @action forgetFits(): void {
    for (const [key, isCurrent] of this.fits) if (isCurrent) this.signalTransforms.delete(key);
    if (this.isFitted) {
      this.transform = new LinearScaling();
      this.signalTransforms.clear();
    }
    this.fits.clear();
    this.isFitted = false;
  }
}
