import { kUndefinedCommentNum } from 'engine/protocol/enums';
import type { SysEventAnnotationInfo } from 'engine/protocol/event-data';
import { requestTimeout } from 'libs/utility/timing';
import { action } from 'mobx';
import type { Dataset } from './dataset';
import { type Annotation, getAnnotationMaker } from './dataset-parts';

/**
 * Makes annotations of the recording out of those of the engine, with the subject of the output that caused them. All that came
 * since the last frame are taken up in one go, in which what is drawn follows them once. Observers hear of each when it is there.
 */
export class EngineAnnotations {
  private queued: [SysEventAnnotationInfo, Error | null][] = [];

  constructor(
    private readonly dataset: Dataset,
    private readonly tellObservers: (error: Error | null, info: SysEventAnnotationInfo) => void,
  ) {}

  onEvent(info: SysEventAnnotationInfo, error: Error | null): void {
    if (this.queued.push([info, error]) === 1) requestTimeout(() => this.takeUp());
  }

  /** Those that have come. Also called before a subject gets another name: they go along with the others then. */
  @action takeUp(): void {
    const { queued, dataset } = this;
    this.queued = [];
    for (const [info, error] of queued) {
      if (dataset.disposed) return;
      reportingFailure(() => {
        const { id } = info.annotationSys;
        if (id === kUndefinedCommentNum) this.create(info, error);
        // It may have gone with its block since.
        else if (dataset.datasetSys.getAnnotation(id)) this.addExisting(info, error);
      });
    }
  }

  /** The engine has not stored it. */
  private create(info: SysEventAnnotationInfo, error: Error | null): void {
    const annotation = this.make(info);
    if (annotation) this.dataset.annotations.map(annotations => annotations.add(annotation, true));
    this.tellObservers(error, { ...info, annotationSys: annotation?.sys ?? info.annotationSys });
  }

  private addExisting(info: SysEventAnnotationInfo, error: Error | null): void {
    const annotation = this.make(info);
    const isCompleted = annotation?.sys.properties.subject !== info.annotationSys.properties.subject;
    if (info.sysPrototype || isCompleted) annotation?.pushSys();
    if (annotation) this.dataset.annotations.map(annotations => annotations.add(annotation, false));
    this.tellObservers(error, info);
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
    const subject = deviceInfo && this.findSubject(sys.properties.subject, deviceInfo);
    sys.properties = { ...sys.properties, ...(subject !== undefined && { subject }), ...sysPrototype?.properties };
    return annotation;
  }

  /** The engine knows whose the stimuli of an output are. A name that is nobody's any more has changed while the mark was on its way. */
  private findSubject(known: string | undefined, output: NonNullable<SysEventAnnotationInfo['deviceInfo']>): string {
    const { subjects, signals } = this.dataset;
    const isThere = known === '' || signals.items.some(({ subject }) => subject.name === known);
    return (!isThere && subjects.getSubjectForMarksOfOutput(output.deviceProxyId, output.outputIndex)) || known || '';
  }
}

function reportingFailure(work: () => void): void {
  try {
    work();
  } catch (failure) {
    console.error(`Error processing device event annotation: ${(failure as Error).message}`);
  }
}
