import { instances } from 'libs/factory/index';
import { registerProjectPlugin } from 'libs/persistence/read-write';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { action, observable } from 'mobx';
import { z } from 'zod';
import { kSamplingControlTypeId } from './sampling-control-constants';
import { ISamplingControlWidget, type SamplingControlWidgetPlugin } from './sampling-control-widget';

const SamplingControlSchema = z.object({
  hiddenWidgets: z.array(z.string()),
  _typeId_: z.literal(kSamplingControlTypeId),
});

/** Remembers with the project which widgets of the sampling control window the user has hidden, by their names. */
export class SamplingControlModel {
  /** The last one made, for code that knows no project. */
  static currentInstance: SamplingControlModel | undefined;

  readonly _typeId_ = kSamplingControlTypeId;
  readonly hiddenWidgets = observable.set<string>();

  constructor(readonly project: FullProject) {
    SamplingControlModel.currentInstance = this;
  }

  static create(project: FullProject): SamplingControlModel {
    return new SamplingControlModel(project);
  }
  static read(project: FullProject, record: unknown): SamplingControlModel {
    const { hiddenWidgets } = SamplingControlSchema.parse(record);
    const model = new SamplingControlModel(project);
    model.hiddenWidgets.replace(hiddenWidgets);
    return model;
  }
  write(): z.infer<typeof SamplingControlSchema> {
    return { hiddenWidgets: [...this.hiddenWidgets], _typeId_: kSamplingControlTypeId };
  }

  /** Those of the main window, also for the child window, which draws its own of the same names. */
  get widgets(): SamplingControlWidgetPlugin[] {
    return instances(ISamplingControlWidget).toSorted((a, b) => a.priority - b.priority);
  }

  @action toggleWidgetVisibility(name: string): void {
    if (!this.hiddenWidgets.delete(name)) this.hiddenWidgets.add(name);
  }
}

registerProjectPlugin<FullProject, SamplingControlModel>(kSamplingControlTypeId, {
  read: SamplingControlModel.read,
  write: model => model.write(),
});
