import path from 'node:path';
import { ZorbelError } from 'engine/protocol/error';
import {
  kCloneRecording,
  kCloseFiles,
  kCommitFiles,
  kCreateRecording,
  kLoadRecording,
  kMakeRecording,
  kOpenFile,
  kOpenRecordings,
  kOpenStream,
  kReadStream,
  kRecoverData,
  kRenameProject,
  kRenameRecording,
  kResizeStream,
  kStreamExists,
  kWaitForFiles,
  kWriteStream,
} from 'engine/protocol/file-messages';
import type { Service } from '../service';
import { FileMark } from './file-mark';
import type { Files } from './files';
import { movedOrRemoved } from './may-write';
import { resolveRecording } from './project-paths';

/** Answers what the page asks about files and their streams. */
export function registerFiles(service: Service, files: Files): void {
  service.answer(kOpenFile, ({ folder, path: file, how, isReadOnly, number, mark: told, ...known }) => {
    if (number !== undefined) files.keepNumber(number);
    if (folder === undefined && !path.isAbsolute(file)) throw new ZorbelError(`"${file}" is no full path.`, 'EREFUSED');
    const mark = told && FileMark.fromTold(told, isReadOnly);
    if (mark) files.giveNameBack(file, mark);
    // Somebody may have put another one in its place, such as a copy from last week.
    if (mark && !mark.isOn(file)) throw movedOrRemoved(file);
    const { knownPath } = known;
    const opened =
      folder === undefined
        ? files.open(file, how, isReadOnly, { number, ...known })
        : files.openRecording(
            resolveRecording(folder, file),
            how,
            isReadOnly,
            knownPath && resolveRecording(folder, knownPath),
          );
    return { ...opened, content: files.firstContent(opened.file) };
  });
  service.answer(kOpenRecordings, ({ folder, ids }) =>
    ids.flatMap(id => {
      try {
        const opened = files.openRecording(resolveRecording(folder, id));
        return { ...opened, id, content: files.firstContent(opened.file) };
      } catch {
        return [];
      }
    }),
  );
  service.answer(kCloseFiles, ({ files: numbers }) => {
    files.close(numbers);
    return undefined;
  });
  service.answer(kWaitForFiles, () => undefined);
  service.answer(kCommitFiles, ({ files: numbers }) => numbers.map(number => files.commit(number)));

  service.answer(kStreamExists, ({ file, stream }) => files.get(file).streams.exists(stream));
  service.answer(kOpenStream, ({ file, stream, isEmptied }) => {
    const { streams } = files.get(file);
    streams.create(stream);
    if (isEmptied) streams.resize(stream, 0);
    return streams.size(stream);
  });
  service.answer(kReadStream, ({ file, stream, from, length }) => files.get(file).streams.read(stream, from, length));
  service.answer(kWriteStream, ({ file, stream, bytes, position, isCommitted, structure, needed }) => {
    const open = files.get(file);
    if (position === undefined) open.streams.replace(stream, bytes);
    else open.streams.write(stream, position, bytes);
    if (structure !== undefined) open.setStructure(structure, needed ?? []);
    if (isCommitted) open.commit();
    return undefined;
  });
  service.take(kResizeStream, ({ file, stream, size, isCommitted }) => {
    const open = files.get(file);
    open.streams.resize(stream, size);
    if (isCommitted) open.commit();
  });

  service.answer(kCreateRecording, ({ folder, structure }) => files.createRecording(folder, structure));
  service.answer(kMakeRecording, making => files.makeRecording(making));
  service.answer(kCloneRecording, ({ file, ...clone }) => files.cloneRecording(file, clone));
  service.answer(kLoadRecording, ({ file }) => files.load(file));
  service.answer(kRenameRecording, ({ folder, from, to, file }) => files.renameRecording(folder, from, to, file));
  service.answer(kRenameProject, ({ file, path: target }) => files.renameProject(file, target));
  service.answer(kRecoverData, ({ recordings, project }) => files.recover(recordings, project));
}
