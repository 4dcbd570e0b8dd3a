/*
 * Checks that copies keep the tick values without sharing arrays, and that a USB point made from a
 * plain one keeps its own defaults.
 */
import { expect, test } from 'vitest';
import { TimePoint, TimePointInfo, USBTimePoint } from './time-points';

test('a copy of a time point is one of its own', () => {
  const plain = new TimePoint();
  plain.remoteTimeTick.set([1, 2]);
  const usb = new USBTimePoint(plain);
  expect([...usb.remoteTimeTick, ...usb.remoteUSBSOFTimeTick, usb.latestUSBFrame]).toEqual([1, 2, 0, 0, -1]);
  usb.remoteUSBSOFTimeTick[0] = 3;
  usb.latestUSBFrame = 7;
  const copy = new USBTimePoint(usb);
  // Written after copying: a shared array would show 9.
  usb.remoteTimeTick[0] = 9;
  expect([copy.remoteTimeTick[0], copy.remoteUSBSOFTimeTick[0], copy.latestUSBFrame]).toEqual([1, 3, 7]);
  expect(new TimePointInfo(1000, 32).flags).toBe(0);
});
