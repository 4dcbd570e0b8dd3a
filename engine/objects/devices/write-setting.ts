import { canTake, changeSetting } from 'engine/devices/build-settings';
import { atPath, isSetting, kindKey, type StreamRecord, splitPath } from 'engine/devices/settings-tree';
import { ZorbelError } from 'engine/protocol/error';
import { type Holders, pathOf } from './holders';

interface StreamPlace {
  stream: StreamRecord;
  /** The beginning of the paths of its settings, and what follows in the path that was asked for. */
  at: string;
  rest: string;
}

/**
 * Changes the setting at a path, also of an input that is not plugged in (`pathForKind`): it gets the value when it comes, and
 * then there is no answer now. Without channels the change concerns all.
 */
export function writeSetting(devices: Holders, path: string, text: string): { channels?: number[] } | undefined {
  const owner = ownerOf(devices, path);
  const [, inputKind, key = '', member] = owner?.rest.match(/^otherInputs\.([^.]*)\.([^.]*)\.(value)$/) ?? [];
  if (!owner || inputKind === undefined) return writePresent(devices, path, text);
  const { stream, at } = owner;
  if (inputKind === kindKey(stream.inputSettings))
    return writePresent(devices, `${at}inputSettings.${key}.${member}`, text);
  if (isNumber(text)) {
    const values = { ...stream.otherInputs?.[inputKind], [key]: Number(text) };
    stream.otherInputs = { ...stream.otherInputs, [inputKind]: values };
  }
  return undefined;
}

function writePresent(devices: Holders, path: string, text: string): { channels?: number[] } | undefined {
  const [parent, member] = splitPath(path);
  const [, key] = splitPath(parent);
  const setting = atPath(devices.tree(), parent);
  const owner = ownerOf(devices, parent);
  if (member === 'value' && owner && isForOtherHardware(owner.rest, setting, text)) {
    owner.stream.setAside = { ...owner.stream.setAside, [key]: Number(text) };
    return undefined;
  }
  if (member !== 'value' || !isSetting(setting)) throw new ZorbelError(`There is no setting "${path}".`, 'SETTINGS');
  changeSetting(setting, text);
  delete owner?.stream.setAside?.[key];
  return owner ? { channels: [owner.stream.recordedSignal] } : {};
}

/**
 * Of changes in projects of former versions nobody knows for which kind of input they were made. One that the present input
 * cannot take was meant for another, which gets the value when it comes.
 */
function isForOtherHardware(path: string, setting: unknown, text: string): boolean {
  if (!path.startsWith('inputSettings.') || !isNumber(text)) return false;
  return isSetting(setting) ? !canTake(setting, Number(text)) : setting === undefined;
}

const isNumber = (text: string): boolean => text !== '' && Number.isFinite(Number(text));

function ownerOf(devices: Holders, path: string): StreamPlace | undefined {
  const absolute = path.replace(/^\./, '');
  for (const { id, record } of devices.all) {
    for (const [place, stream] of record.streams.entries()) {
      const at = `${pathOf(id)}.streams.${place}.`;
      if (`${absolute}.`.startsWith(at)) return { stream, at, rest: absolute.slice(at.length) };
    }
  }
  return undefined;
}
