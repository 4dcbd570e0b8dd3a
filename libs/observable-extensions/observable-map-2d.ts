import { Map2DBase } from 'libs/utility/map-2d';
import { observable } from 'mobx';

/** A two-key map that tells observers when a value comes or goes under either key. */
export class ObservableMap2D<K1, K2, V> extends Map2DBase<K1, K2, V> {
  constructor() {
    super(observable.map<K1, Map<K2, V>>(undefined, { deep: false }));
  }
  protected override makeInner(key2: K2, value: V): Map<K2, V> {
    return observable.map([[key2, value]], { deep: false });
  }
}
