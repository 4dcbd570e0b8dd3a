/** Annotations of a subject stay with its signals when the subject gets another name. */
import type { Dataset } from 'libs/chart-dataset/dataset';
import { findRenamedSubjects } from 'libs/chart-dataset/renamed-signals';
import { type NameChange, registerNameKeeper, reverseChange } from 'libs/undohistory/name-keepers';
import { lookupRecordingFromDataset } from 'libs/varn-recordings/dataset-recording-migration';
import { z } from 'zod';

/**
 * What `follow` answers and `putBack` later receives, one entry for each renamed subject of a
 * recording. The ids tell which annotations were moved, so that the way back need not guess them
 * from the name.
 */
const RenamedSubjectsSchema = z.array(
  z.object({ recordingId: z.string(), from: z.string(), to: z.string(), annotationIds: z.array(z.string()) }),
);

const findDataset = (id: string): Dataset | undefined => lookupRecordingFromDataset({ id })?.dataset;

function follow(changes: readonly NameChange[]): z.infer<typeof RenamedSubjectsSchema> {
  // The set drops repeats: two renamed signals of one recording give one id, and changes of
  // another kind give none.
  const recordingIds = new Set(changes.flatMap(change => (change.of === 'signal' ? change.recordingId : [])));
  return [...recordingIds].flatMap(recordingId => {
    const dataset = findDataset(recordingId);
    if (!dataset) return [];
    return findRenamedSubjects(dataset, changes).flatMap(({ from, to }) => {
      // An empty `from` would match the annotations without a subject, and an empty `to` would
      // spread annotations over all signals.
      if (from === '' || to === '') return [];
      const annotationIds = dataset.annotations.map(annotations => annotations.renameSubject(from, to)).unwrapOr([]);
      return { recordingId, from, to, annotationIds };
    });
  });
}

registerNameKeeper({
  key: 'subjects of annotations',
  schema: RenamedSubjectsSchema,
  follow,
  putBack: (renamed, changes) => {
    for (const { recordingId, from, to, annotationIds } of renamed) {
      // Names swapped, and limited to the ids kept: one that was deleted or given another subject
      // since is passed over.
      findDataset(recordingId)?.annotations.map(annotations => annotations.renameSubject(to, from, annotationIds));
    }
    // Stimuli may have been marked since, under the name that is going.
    follow(changes.map(reverseChange));
  },
});
