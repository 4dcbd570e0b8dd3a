import { kUndefinedCommentNum } from 'engine/protocol/enums';
import type { SysEventAnnotationInfo } from 'engine/protocol/event-data';
import { requestTimeout } from 'libs/utility/timing';
import { runInAction } from 'mobx';
import type { Dataset } from './dataset';
import { type Annotation, getAnnotationMaker } from './dataset-parts';

/**
 * Makes annotations of the recording out of those of the engine, with the subject of the output that caused them. Observers
 * hear of each once, when it is there. Those that the engine has not stored are made on the next animation frame, all that came
 * meanwhile in one go: a burst of them would hold up sampling.
 */
export class EngineAnnotations {
  private queued: [SysEventAnnotationInfo, Error | null][] = [];
  private isRequested = false;

  constructor(
    private readonly dataset: Dataset,
    private readonly tellObservers: (error: Error | null, info: SysEventAnnotationInfo) => void,
  ) {}

  onEvent(info: SysEventAnnotationInfo, error: Error | null): void {
    if (info.annotationSys.id === kUndefinedCommentNum) this.queueCreate(info, error);
    else this.modifyExisting(info, error);
  }

  private queueCreate(info: SysEventAnnotationInfo, error: Error | null): void {
    this.queued.push([info, error]);
    if (this.isRequested) return;
    this.isRequested = true;
    requestTimeout(() =>
      runInAction(() => {
        const { queued } = this;
        this.queued = [];
        this.isRequested = false;
        for (const [queuedInfo, queuedError] of queued) this.create(queuedInfo, queuedError);
      }),
    );
  }

  private create(info: SysEventAnnotationInfo, error: Error | null): void {
    if (this.dataset.disposed) return;
    reportingFailure(() => {
      const annotation = this.make(info);
      if (annotation) this.dataset.annotations.map(annotations => annotations.add(annotation, true));
      this.tellObservers(error, { ...info, annotationSys: annotation?.sys ?? info.annotationSys });
    });
  }

  /** Views are drawn again only when the engine's call is over. */
  private modifyExisting(info: SysEventAnnotationInfo, error: Error | null): void {
    runInAction(() =>
      reportingFailure(() => {
        const annotation = this.make(info);
        if (info.sysPrototype) annotation?.pushSys();
        if (annotation) this.dataset.annotations.map(annotations => annotations.add(annotation, false));
        this.tellObservers(error, info);
      }),
    );
  }

  /** Nothing where annotations are not known at all. */
  private make({ annotationSys, deviceInfo, sysPrototype }: SysEventAnnotationInfo): Annotation | undefined {
    const { dataset } = this;
    const options = { annotationId: String(annotationSys.id), dataset, pushToZorbel: false };
    const annotation = getAnnotationMaker()?.makeAnnotation(options);
    if (!annotation) return undefined;
    annotation.init(dataset);
    annotation.initSys(annotationSys);
    const { sys } = annotation;
    // The engine knows whose the stimuli of an output are; it may have changed since.
    if (deviceInfo && sys.properties.subject === undefined) {
      const { deviceProxyId, outputIndex } = deviceInfo;
      sys.properties.subject = dataset.subjects.getSubjectForMarksOfOutput(deviceProxyId, outputIndex);
    }
    if (sysPrototype) sys.properties = { ...sys.properties, ...sysPrototype.properties };
    return annotation;
  }
}

function reportingFailure(work: () => void): void {
  try {
    work();
  } catch (failure) {
    console.error(`Error processing device event annotation: ${(failure as Error).message}`);
  }
}
