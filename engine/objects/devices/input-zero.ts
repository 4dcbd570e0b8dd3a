/** The inputs of a recording's devices as they are now, and what is added to their signals by zeroing or by hand. */
import {
  type ShownRange,
  type StreamAction,
  shownRangeOf,
  zeroAfter,
  zeroKey,
  zeroOf,
} from 'engine/devices/stream-actions';
import { ZorbelError } from 'engine/protocol/error';
import type { DeviceProxyId } from 'engine/protocol/types';
import type { DeviceManagerCore } from './device-manager-core';

/** Nothing for an input whose unit is not there. */
export function presentInput(manager: DeviceManagerCore, id: DeviceProxyId, streamIndex: number) {
  const holder = manager.devices.find(id);
  const unit = holder && manager.unitOf(holder)?.unit;
  const stream = holder?.record.streams.find(one => one.streamInDevice === streamIndex);
  const model = unit?.model.inputs[streamIndex];
  const state = unit?.inputs[streamIndex];
  if (!holder || !stream || !model || !state) return undefined;
  const zero = zeroOf(holder.record, stream, state);
  return { device: holder.record, stream, model, state, shown: shownRangeOf(stream), zero };
}

/** What was zeroed or shifted is a setting like the others: it is undone and stored with them. Answers why that cannot be. */
export function changeZero(
  manager: DeviceManagerCore,
  id: DeviceProxyId,
  streamIndex: number,
  action: Omit<StreamAction, keyof ShownRange>,
): ZorbelError | null {
  const input = presentInput(manager, id, streamIndex);
  if (!input) return null;
  const { stream, device, model, state, zero, shown } = input;
  const after = zeroAfter(model.kind, zero, { ...action, ...shown });
  if (after === zero) return null;
  if (Number.isNaN(after.offset)) {
    return new ZorbelError(
      `${manager.devices.nameOf(device)} gives no samples at the moment, so it cannot be zeroed.`,
      'DEVICE',
    );
  }
  stream.zeros = { ...stream.zeros, [zeroKey(device, stream, state.frontEnd)]: after };
  manager.changed([stream.recordedSignal]);
  return null;
}
