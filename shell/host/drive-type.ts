/** Tells what kind of drive a path lies on. Answers are kept for each place where a drive is mounted. */
import { execFile, execFileSync } from 'node:child_process';
import fs from 'node:fs';
import path from 'node:path';
import type { DriveType, Path } from './host';

/**
 * Lives as long as the process. The key is the mount, on Linux together with its device number, so
 * that another disk at the same place is looked up anew.
 */
const kept = new Map<string, DriveType>();
/**
 * Bound to the beginning only, so `nfs` also covers `nfs4`.
 */
const networkFileSystems =
  /^(nfs|cifs|smb|afp|ncp|9p|afs|ceph|gluster|sshfs|fuse\.(sshfs|gvfsd|rclone|davfs)|davfs|webdav)/;

/**
 * Blocks for up to five seconds if a program has to be asked. A failure or timeout gives `unknown`
 * and is not kept, so the next call asks again.
 */
export function driveTypeNow(file: Path): DriveType {
  const question = ask(file);
  if (typeof question === 'string') return question;
  try {
    return question.keep(execFileSync(question.command, question.arguments, { encoding: 'utf8', timeout: 5000 }));
  } catch {
    return 'unknown';
  }
}

/**
 * Like `driveTypeNow`, but the thread goes on meanwhile. A failing program resolves to `unknown`
 * instead of rejecting.
 */
export async function driveTypeLater(file: Path): Promise<DriveType> {
  const question = ask(file);
  if (typeof question === 'string') return question;
  return new Promise(resolve => {
    execFile(question.command, question.arguments, { encoding: 'utf8', timeout: 5000 }, (error, answer) =>
      resolve(error ? 'unknown' : question.keep(answer)),
    );
  });
}

/**
 * What has to be run, and `keep`, which reads the output and remembers the type for the mount.
 * Both callers share it and differ only in how they wait.
 */
interface Question {
  command: string;
  arguments: string[];
  keep(answer: string): DriveType;
}

/** The answer where no other program has to be asked. */
function ask(file: Path): DriveType | Question {
  if (process.platform === 'linux') return onLinux(file);
  // `/Volumes/Stick/a` gives `/Volumes/Stick`, any other path on a Mac `/`, and `C:\a` on Windows
  // gives `C:\`.
  const mount = process.platform === 'win32' ? path.parse(file).root : (/^\/Volumes\/[^/]+/.exec(file)?.[0] ?? '/');
  // A Windows share such as `\\server\share\` has no drive letter and needs no question.
  if (mount.startsWith('\\\\')) return 'network';
  const known = kept.get(mount);
  if (known) return known;
  const keep = (read: (answer: string) => DriveType) => (answer: string) => {
    const type = read(answer);
    // An unreadable answer may be a passing trouble, so it is not remembered.
    if (type !== 'unknown') kept.set(mount, type);
    return type;
  };
  if (process.platform === 'darwin') {
    return { command: 'diskutil', arguments: ['info', mount], keep: keep(readDiskutil) };
  }
  // Nothing of the path but this one letter gets into the script.
  const letter = /^([A-Za-z]):/.exec(mount)?.[1];
  if (!letter) return 'unknown';
  const script = `(Get-CimInstance Win32_LogicalDisk -Filter "DeviceID='${letter}:'").DriveType`;
  return {
    command: 'powershell.exe',
    arguments: ['-NoProfile', '-NonInteractive', '-Command', script],
    keep: keep(readWindowsKind),
  };
}

/** 2 removable, 3 local, 4 network, 5 disc. */
export function readWindowsKind(answer: string): DriveType {
  const types: Record<string, DriveType> = { 2: 'external', 3: 'internal', 4: 'network', 5: 'external' };
  return types[answer.trim()] ?? 'unknown';
}

export function readDiskutil(answer: string): DriveType {
  // `name` goes into the pattern as it is, so the caller escapes its brackets. The `m` flag lets
  // the label stand on any line.
  const field = (name: string) => new RegExp(`^\\s*${name}:\\s*(.+)$`, 'm').exec(answer)?.[1]?.trim();
  if (/^(nfs|smbfs|afpfs|webdav)/i.test(field('Type \\(Bundle\\)') ?? '')) return 'network';
  const location = field('Device Location');
  if (location === 'Internal') return 'internal';
  return location === 'External' ? 'external' : 'unknown';
}

/** Whether the path is the root of a drive, or has one below it. */
export function holdsDrive(file: Path): boolean {
  // Only a root is its own parent.
  if (path.dirname(file) === file) return true;
  if (process.platform === 'darwin') return file === '/Volumes' || path.dirname(file) === '/Volumes';
  return process.platform === 'linux' && hasMountIn(readMounts(), file);
}

export function hasMountIn(mountinfo: string, folder: Path): boolean {
  return mountinfo.split('\n').some(line => {
    const point = readMountPoint(line);
    // The slash keeps `/media` from claiming `/media2`.
    return point === folder || point?.startsWith(`${folder}/`);
  });
}

function readMounts(): string {
  try {
    return fs.readFileSync('/proc/self/mountinfo', 'utf8');
  } catch {
    return '';
  }
}

function readMountPoint(line: string): Path | undefined {
  const [, , , , escaped] = line.split(' ');
  // Blanks in mount points are written as octal codes: `\040` is 32, a space.
  return escaped?.replace(/\\([0-7]{3})/g, (_, digits) => String.fromCharCode(Number.parseInt(digits, 8)));
}

function onLinux(file: Path): DriveType {
  const mount = findMount(readMounts(), file);
  if (!mount) return 'unknown';
  if (networkFileSystems.test(mount.fileSystem)) return 'network';
  // A path can't hold a zero character, so the two parts can't run into each other.
  const key = `${mount.point}\0${mount.device}`;
  const known = kept.get(key);
  if (known) return known;
  const type = readBlockDevice(mount.device, mount.source);
  kept.set(key, type);
  return type;
}

export function findMount(mountinfo: string, file: Path) {
  let best: { point: string; device: string; fileSystem: string; source: string } | undefined;
  for (const line of mountinfo.split('\n')) {
    // The number of fields before the lone dash varies, so the file system and source are counted
    // from there.
    const [before, after] = line.split(' - ');
    const [, , device] = before.split(' ');
    const point = readMountPoint(before);
    if (!after || !point) continue;
    const inside = point === '/' || file === point || file.startsWith(`${point}/`);
    // Of two mounts at one place the later one covers the former.
    if (!inside || (best && best.point.length > point.length)) continue;
    const [fileSystem, source] = after.split(' ');
    best = { point, device, fileSystem, source };
  }
  return best;
}

/** A partition has no flag of its own: its disk, the folder above it, has. */
function readBlockDevice(device: string, source: string): DriveType {
  let folder: string;
  try {
    // The link leads to the real place in the device tree, where a partition such as `sda1` lies
    // inside the folder of its disk `sda`.
    folder = fs.realpathSync(`/sys/dev/block/${device}`);
  } catch {
    // Overlays, memory and some pools have no device of their own; only a real one may be something else.
    return source?.startsWith('/dev/') ? 'unknown' : 'internal';
  }
  // The first folder with a readable flag decides; a partition fails to read and leaves it to its
  // disk.
  for (const candidate of [folder, path.dirname(folder)]) {
    try {
      if (fs.readFileSync(path.join(candidate, 'removable'), 'utf8').trim() === '1') return 'external';
      // USB hard disks often report 0 as removable, but their path runs through a bus folder such
      // as `/usb2`.
      return /\/usb\d/.test(candidate) ? 'external' : 'internal';
    } catch {}
  }
  return 'unknown';
}
