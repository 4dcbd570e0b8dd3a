import type { Dataset } from 'libs/chart-dataset/dataset';
import { kAllSignalsText } from 'libs/chart-dataset/signal-set';
import type { UITag } from 'libs/chart-dataset/tags';
import { makeTag } from 'libs/chart-dataset/tags';
import {
  type AnnotationSignalOption,
  getAnnotationSignalDropdownOptions,
} from 'libs/varn-annotations/annotation-signal-options';
import type { PresetAnnotationData } from 'libs/varn-annotations/create-actions';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { getShownRecording } from 'libs/varn-recordings/active-recording';
import { observable, observableRef } from 'mobx';
import { z } from 'zod';
import type { KeyCombination } from './key-combinations';

export const AnnotationPresetSchema = z.object({
  annotationName: z.string(),
  color: z.number(),
  signalName: z.string(),
  presetKey: z.object({ keyCode: z.string(), modifierKey: z.number() }),
  tags: z.array(z.object({ name: z.string(), type: z.string() })),
});

export type StoredAnnotationPreset = z.infer<typeof AnnotationPresetSchema>;

/** What the user adds with one key, or one button. */
export class AnnotationPreset implements PresetAnnotationData {
  @observable accessor annotationName = '';
  @observable accessor color = 0;
  /** An option of the choice of signals. */
  @observable accessor signalName = kAllSignalsText;
  @observableRef accessor presetKey: KeyCombination = { keyCode: '', modifierKey: 0 };
  @observableRef accessor tags: readonly UITag[] = [];
  /** As it was when the dialog was opened last. */
  initialSignalName = kAllSignalsText;

  static read(stored: StoredAnnotationPreset): AnnotationPreset {
    const preset = new AnnotationPreset();
    const { presetKey, tags, ...plain } = stored;
    Object.assign(preset, plain);
    preset.presetKey = { ...presetKey };
    preset.tags = tags.map(({ name, type }) => ({ id: '', name, type: makeTag(name, type).type }));
    preset.refreshInitialSignalName();
    return preset;
  }
  write(): StoredAnnotationPreset {
    const { annotationName, color, signalName, presetKey, tags } = this;
    return {
      color,
      annotationName,
      signalName,
      presetKey: { ...presetKey },
      tags: tags.map(({ name, type }) => ({ name, type })),
    };
  }

  refreshInitialSignalName(): void {
    this.initialSignalName = this.signalName;
  }
  /** Of the recording in the chart. */
  getSignalDropdownOptions(project: FullProject | undefined): AnnotationSignalOption[] {
    const dataset: Dataset | undefined = getShownRecording(project)?.dataset;
    return dataset ? getAnnotationSignalDropdownOptions(dataset, this.signalName) : [];
  }
}
