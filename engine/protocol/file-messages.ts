import { z } from 'zod';
import { answers, defineCall, defineEvent, definePost, defineRequest } from './message';
import type { RecordedBlock, StoredAnnotation } from './records';
import type { RecoveryResult } from './types';

const file = z.number();
const bytes = z.custom<Uint8Array>(value => value instanceof Uint8Array);
const stream = z.object({ file, stream: z.string() });
/** The highest numbers that the page has heard of, some perhaps of what died with a service. None comes twice. */
const lastNumbers = z.object({ block: z.number(), comment: z.number() });

/** Tells a file from another one that takes its place. */
const toldMark = z.object({
  /** When it was made; zero where the drive does not say. */
  madeAt: z.number(),
  /** Commits that have changed it; zero for one that is only read. */
  changes: z.number(),
  /** Its number on the drive. */
  place: z.string().optional(),
});
export type ToldMark = z.infer<typeof toldMark>;

export interface OpenedFile {
  file: number;
  /** Absolute. */
  path: string;
  /** Its own place, which is another one while it lies beside what another program has put there. */
  knownPath: string;
  /** Nothing until it is made. */
  mark: ToldMark | undefined;
  /** Asked for, or a recording whose file may not be changed. */
  isReadOnly: boolean;
}

/** What a page asks for as soon as it has opened a file, sent along so that it waits only once. Absent for a damaged file. */
export interface FirstContent {
  /** Of all streams that the file has. */
  sizes: Record<string, number>;
  snapshot: Uint8Array | undefined;
  /** Only of a recording into which nothing is sampled: nothing in it changes before the page has it. */
  recording: LoadedRecording | undefined;
}
export const kSnapshotStream = 'snapshot';

/** Opened or just made. */
export interface OpenedRecording extends OpenedFile {
  /** The path in its project's folder. */
  id: string;
  content: FirstContent | undefined;
}

/** Paths are absolute, or below `folder` with "/"; then whatever leads out of the folder is refused. */
export const kOpenFile = defineCall(
  'file.open',
  z.object({
    folder: z.string().optional(),
    path: z.string(),
    /** "create" fails when it is there; "either" makes a missing file. */
    how: z.enum(['open', 'create', 'either']),
    isReadOnly: z.boolean(),
    /** The number it had in a service that died. */
    number: z.number().optional(),
    /** As it was told last. Fails when another file is there. */
    mark: toldMark.optional(),
    /** Where its own place is, if it lies beside that. */
    knownPath: z.string().optional(),
    last: lastNumbers.optional(),
  }),
  answers<OpenedFile & { content: FirstContent | undefined }>(),
);
/** Those that cannot be opened are left out: whoever opens one of them alone is told why. */
export const kOpenRecordings = defineRequest(
  'recording.open',
  z.object({ folder: z.string(), ids: z.array(z.string()) }),
  answers<OpenedRecording[]>(),
);
/** Commits what is left. All are closed, also when one of them fails, which is raised in the end. */
export const kCloseFiles = defineCall('file.close', z.object({ files: z.array(file) }), answers<undefined>());
/**
 * Answered when everything that came before it has been done, however long a drive takes. Whoever is about to open a project, with none
 * open, names its folder: the files may still be open where something is being recorded into them.
 */
export const kWaitForFiles = defineCall('file.wait', z.object({ folder: z.string().optional() }), answers<undefined>());
/** In this order, as far as none fails: what is behind it must not be in its file without what comes before. Answers their marks. */
export const kCommitFiles = defineCall(
  'file.commit',
  z.object({ files: z.array(file) }),
  answers<(ToldMark | undefined)[]>(),
);

export const kStreamExists = defineCall('stream.exists', stream, answers<boolean>());
/** Makes a missing stream; answers the size. */
export const kOpenStream = defineCall('stream.open', stream.extend({ isEmptied: z.boolean() }), answers<number>());
export const kReadStream = defineCall(
  'stream.read',
  stream.extend({ from: z.number(), length: z.number() }),
  answers<Uint8Array>(),
);
export const kWriteStream = defineCall(
  'stream.write',
  stream.extend({
    bytes,
    /** Absent: the bytes become the whole stream. */
    position: z.number().optional(),
    /** The file was opened without transactions, so this write is a commit of its own. */
    isCommitted: z.boolean(),
    /** What the recording is like at this moment; it is committed together with the stream. */
    structure: z.string().optional(),
    /** What of the recorded blocks is still needed once that structure is in the file. */
    needed: z.array(z.object({ block: z.number(), first: z.number(), end: z.number() })).optional(),
  }),
  answers<undefined>(),
);
export const kResizeStream = definePost('stream.resize', stream.extend({ size: z.number(), isCommitted: z.boolean() }));

/** Makes "<folder>/Recordings/<name>.vtxrec" under the first free name. */
export const kCreateRecording = defineCall(
  'recording.create',
  z.object({ folder: z.string(), structure: z.string() }),
  answers<OpenedRecording>(),
);
/** The same under an id and a number that the page has chosen. It uses the recording already, and may even record into it. */
export const kMakeRecording = defineRequest(
  'recording.make',
  z.object({
    folder: z.string(),
    id: z.string(),
    number: z.number(),
    structure: z.string(),
    last: lastNumbers.optional(),
  }),
  answers<OpenedFile>(),
);
export const kCloneRecording = defineCall(
  'recording.clone',
  z.object({ folder: z.string(), file, name: z.string(), copiesData: z.boolean(), structure: z.string() }),
  answers<OpenedRecording>(),
);

/** What a file holds of a recording; the page makes its structure from it. */
export interface LoadedRecording {
  structure: string | undefined;
  blocks: RecordedBlock[];
  /** A run that outlived its page still samples into it. */
  filling: RecordedBlock | undefined;
  /** Made by devices, some of them perhaps after the structure was written. */
  comments: StoredAnnotation[];
}
export const kLoadRecording = defineCall('recording.load', z.object({ file }), answers<LoadedRecording>());

/** Others have moved, removed, replaced, changed or opened a file that was open here, so it goes on in another one. */
export interface LeftFile {
  /** Where it was, and will be again if nobody else has its name when it closes. */
  from: string;
  /** Nothing of it is missing in the new one. */
  isWhole: boolean;
}
/** An open file has another path, by itself or with its folder. */
export const kFileMoved = defineEvent('file.moved', answers<OpenedFile & { left?: LeftFile | undefined }>());
export const kRenameRecording = defineCall(
  'recording.rename',
  /** `file`: the one that is renamed, if the page has it open. There may be none yet, and another one under its name. */
  z.object({ folder: z.string(), from: z.string(), to: z.string(), file: file.optional() }),
  answers<string>(),
);
/** Renames the project file and, when its folder's name differs, the folder; answers the path given. */
export const kRenameProject = defineCall('project.rename', z.object({ file, path: z.string() }), answers<string>());
export const kRecoverData = defineRequest(
  'project.recover',
  z.object({ recordings: z.string(), project: z.string() }),
  answers<RecoveryResult>(),
);
