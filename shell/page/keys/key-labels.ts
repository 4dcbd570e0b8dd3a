/** What keys are called by whoever has this keyboard before him. */
import { observable, onBecomeObserved, runInAction } from 'mobx';
import { isCharacterKey, keyNameOf } from './combination';

/** Not every browser has it. */
type WithKeyboard = { keyboard?: { getLayoutMap(): Promise<ReadonlyMap<string, string>> } };

const labels = observable.box<ReadonlyMap<string, string>>(new Map(), { deep: false });

/**
 * For the name of a key: what it types here, as "-" for "/" on a German keyboard. Letters, digits and keys with a word are called by
 * their names everywhere. The keyboard is looked at whenever somebody begins to read.
 */
export const keyLabel = (name: string): string => labels.get().get(name) ?? name;

onBecomeObserved(labels, async () => {
  const layout = await (navigator as WithKeyboard).keyboard?.getLayoutMap().catch(() => undefined);
  if (!layout) return;
  const found = [...layout].flatMap(([code, key]): [string, string][] => {
    const name = keyNameOf({ code, key });
    return name !== undefined && isCharacterKey(name) ? [[name, capital(key)]] : [];
  });
  runInAction(() => labels.set(new Map(found)));
});

/** As it is printed on the key. "ß" has none that is one letter. */
const capital = (key: string): string => (key.toUpperCase().length === key.length ? key.toUpperCase() : key);
