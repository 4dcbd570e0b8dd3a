/** Annotations as the engine has them, with nothing of the program's own. */
import type { AnnotationRecord } from 'engine/protocol/types';
import type { Dataset } from '../dataset';
import type { Annotation, DatasetAnnotations, DatasetPartMakers } from '../dataset-parts';

class PlainAnnotation implements Annotation {
  sys: AnnotationRecord;
  constructor(private readonly dataset: Dataset) {
    // An empty object stands in until `initSys` runs, so a field read before then is undefined
    // whatever the type says.
    this.sys = {} as AnnotationRecord;
  }
  init(): void {}
  initSys(record: AnnotationRecord): void {
    // Thrown before `sys` is replaced, so the annotation keeps the record it had.
    if (record.name === 'broken') throw new Error('the record is broken');
    // A copy of its own: edits made here reach the engine only through `pushSys`, and later
    // changes to the given record do not show here.
    this.sys = structuredClone(record);
  }
  pushSys(): void {
    this.dataset.datasetSys.updateAnnotation(this.sys);
  }
}

class PlainAnnotations implements DatasetAnnotations {
  readonly allTags = [];
  private dataset: Dataset | undefined;
  init(dataset: Dataset): void {
    this.dataset = dataset;
  }
  add(annotation: Annotation, pushToZorbel = false): Annotation {
    // Needs `init` first: without a dataset the push is skipped silently. The annotation is
    // returned either way and is not kept here.
    if (pushToZorbel) this.dataset?.datasetSys.addAnnotation(annotation.sys, annotation.sys.id);
    return annotation;
  }
  updateExistingCachedAnnotations(): void {}
  renameSubject(): string[] {
    return [];
  }
}

export const plainAnnotations: DatasetPartMakers['annotations'] = {
  create: () => new PlainAnnotations(),
  makeAnnotation: ({ dataset }) => new PlainAnnotation(dataset),
};
