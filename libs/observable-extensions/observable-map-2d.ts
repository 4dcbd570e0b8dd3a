import { Map2DBase } from 'libs/utility/map-2d';
import { observable } from 'mobx';

/** A two-key map that tells observers when a first key comes or goes; what lies under one is not observed. */
export class ObservableMap2D<K1, K2, V> extends Map2DBase<K1, K2, V> {
  constructor() {
    super(observable.map<K1, Map<K2, V>>(undefined, { deep: false }));
  }
}
