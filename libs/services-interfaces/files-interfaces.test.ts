/*
 * Runs sample paths through the extension tests and compares the whole group that accepts a path,
 * so one test too many fails as surely as one too few.
 */
import { expect, it } from 'vitest';
import {
  isAnyProjectPackPath,
  isCurrentProjectPackPath,
  isLegacyProjectPackPath,
  isProjectFilePath,
  isRecordingFilePath,
} from './files-interfaces';

it.each([
  ['/a/Heart.VtxRec', [isRecordingFilePath]],
  ['/a/Heart.vtxrec.zip', []],
  ['/a/.vtxproj', []],
  ['/a.vtxproj/vtxproj', []],
  ['/a/Heart.vtxproj', [isProjectFilePath, isLegacyProjectPackPath, isAnyProjectPackPath]],
  ['/a/Heart.vtxpak', [isAnyProjectPackPath, isCurrentProjectPackPath]],
])('knows what %s is', (path, expected) => {
  // The order counts: filter() keeps it, and toEqual() compares by position.
  const all = [
    isRecordingFilePath,
    isProjectFilePath,
    isLegacyProjectPackPath,
    isAnyProjectPackPath,
    isCurrentProjectPackPath,
  ];
  expect(all.filter(test => test(path))).toEqual(expected);
});
