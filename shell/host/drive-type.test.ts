/*
 * Checks the parsing in `drive-type.ts` with fixed texts, so no drive is needed and the cases for
 * all systems run on any of them.
 */
import { expect, it } from 'vitest';
import { findMount, hasMountIn, readDiskutil, readWindowsKind } from './drive-type';

it('finds the mount that holds a path, the later of two at one place', () => {
  const mounts = [
    '22 1 8:1 / / rw - ext4 /dev/sda1 rw',
    '30 22 8:17 / /media/My\\040Disk rw - vfat /dev/sdb1 rw',
    '31 22 0:50 / /home rw - nfs4 server:/home rw',
    '32 22 0:51 / /home rw - cifs //server/home rw',
  ].join('\n');
  expect(findMount(mounts, '/media/My Disk/a')?.device).toBe('8:17');
  // The name only begins like the mount `/media/My Disk`; without a slash after it the path lies
  // outside, and the root holds it.
  expect(findMount(mounts, '/media/My Disk 2')?.device).toBe('8:1');
  expect(findMount(mounts, '/home')?.fileSystem).toBe('cifs');
  // `/media` has a mount below it, while `/hom` is merely the beginning of `/home`.
  const folders = ['/media/My Disk', '/media', '/media/My Disk/a', '/hom'];
  expect(folders.map(folder => hasMountIn(mounts, folder))).toEqual([true, true, false, false]);
});

it.each([
  [readWindowsKind, '2\r\n', 'external'],
  [readWindowsKind, '4\r\n', 'network'],
  [readWindowsKind, '', 'unknown'],
  [readDiskutil, '   Device Location:           Internal\n', 'internal'],
  [readDiskutil, '   Type (Bundle):             smbfs\n', 'network'],
])('reads the answers of other systems (%#)', (read, answer, type) => {
  expect(read(answer)).toBe(type);
});
