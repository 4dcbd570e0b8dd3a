import { kAllSignalsText } from 'libs/chart-dataset/signal-set';
import type { UITag } from 'libs/chart-dataset/tags';
import { makeTickPosition, type TickPosition } from 'libs/chart-dataset/types';
import { localise } from 'libs/localisation/localise';
import { registerProjectPlugin } from 'libs/persistence/read-write';
import { ServiceEvents } from 'libs/service-api/service-api-interfaces';
import type { Annotation } from 'libs/varn-annotations/annotation';
import {
  getOptionValueFromSignalSetForAnnotationDropdown,
  getSignalSetFromAnnotationDropdownOption,
} from 'libs/varn-annotations/annotation-signal-options';
import { getAnnotations } from 'libs/varn-annotations/annotations-access';
import type { PresetAnnotationData } from 'libs/varn-annotations/create-actions';
import { followNamesInSignalOptions } from 'libs/varn-annotations/follow-signal-options';
import { annotationTickPosFromSelection } from 'libs/varn-annotations/standard-annotations';
import { getSelectionPlace } from 'libs/varn-channels/selections/selection-place';
import { findShell } from 'libs/varn-project/find-shell';
import type { ProjectEvent } from 'libs/varn-project/project-events';
import { type FullProject, requireFullProject } from 'libs/varn-project/project-interfaces';
import type { ProjectModel } from 'libs/varn-project/project-model';
import { getShownRecording } from 'libs/varn-recordings/active-recording';
import type { Recording } from 'libs/varn-recordings/recording';
import { action, observable, observableRef, observableShallow } from 'mobx';
import { getProjectAnnotationsModel } from 'services/annotation/annotation-interfaces';
import { getLivePlace, kLastAddedAnnotationChanged } from 'services/annotation/annotations-project-model';
import { kNoPlaceInSight, tellThatNothingWasMarked, whyNowHasNoPlace } from 'services/annotation/nothing-marked';
import { getChartView } from 'services/chart/models/chart-view-access';
import { z } from 'zod';
import { AnnotationPreset, AnnotationPresetSchema } from './annotation-preset';
import { type KeyCombination, sameKeys } from './key-combinations';

/** Stored with projects: never change it. */
const kTypeId = 'AnnotationPresetsProjectModel';

/** Stored number: never change it. */
export enum AnnotationPresetsProjectModelVersions {
  First = 1,
}

export const AnnotationPresetsProjectModelSchema = z.object({
  _typeId_: z.literal(kTypeId),
  version: z.literal(AnnotationPresetsProjectModelVersions.First),
  presetAnnotationsData: z.array(AnnotationPresetSchema),
});

/** The keys that the user is choosing. */
export interface KeyState {
  keyCode: string;
  modifierKeyCode: number;
  /** They do something already: as the keys of a preset, or of a menu item. */
  isShortcutKey: boolean;
  isNoModifier: boolean;
}

const kNoKeys: KeyState = { keyCode: '', modifierKeyCode: 0, isShortcutKey: false, isNoModifier: false };

/**
 * The preset annotations of a project, in the order in which they were made. While the recording in the chart is recorded, a preset's
 * keys or button mark the moment of the press; otherwise the selected place, if it is in sight, unless the same stands there. They say
 * so when there is no such place, or when only another recording is recorded.
 */
export class AnnotationPresetsProjectModel implements ProjectModel {
  readonly _typeId_ = kTypeId;
  @observableShallow accessor presetAnnotationsData: AnnotationPreset[];
  /** The one that is being edited. */
  @observable accessor activeRow: number | undefined;
  /** The one whose keys are being chosen. */
  @observable accessor keypressPopupEnabled: number | undefined;
  @observableRef accessor keyState = kNoKeys;
  project: FullProject | undefined;
  private stopFollowingNames: (() => void) | undefined;

  constructor(presets: AnnotationPreset[] = []) {
    this.presetAnnotationsData = presets;
  }

  static read(_project: unknown, record: unknown): AnnotationPresetsProjectModel {
    const { presetAnnotationsData } = AnnotationPresetsProjectModelSchema.parse(record);
    return new AnnotationPresetsProjectModel(presetAnnotationsData.map(AnnotationPreset.read));
  }
  write(): z.infer<typeof AnnotationPresetsProjectModelSchema> {
    return {
      presetAnnotationsData: this.presetAnnotationsData.map(preset => preset.write()),
      _typeId_: kTypeId,
      version: AnnotationPresetsProjectModelVersions.First,
    };
  }

  onLoad(project: FullProject): void {
    this.project = requireFullProject(project);
    this.stopFollowingNames?.();
    this.stopFollowingNames = followNamesInSignalOptions(this.project, {
      key: 'signals of preset annotations',
      get: () => Object.fromEntries(this.presetAnnotationsData.map(({ signalName }, index) => [index, signalName])),
      set: (index, option) => this.updateSignalName(option, Number(index)),
    });
  }
  dispose(): void {
    this.stopFollowingNames?.();
  }

  // Keys and buttons

  /** The window has one project at a time, and the keys are the window's. */
  onServiceEvent(event: ServiceEvents): void {
    if (event === ServiceEvents.kProjectWillChange) findShell()?.shortcuts.disposeAllLocalShortcuts();
    if (event === ServiceEvents.kProjectHasChanged) {
      for (const keys of this.getShortcutKeyData()) registerKeys(keys);
    }
  }

  onEvent(event: ProjectEvent): void {
    if (event.type === 'ShortcutKeyEvent') {
      // Keys that are being chosen do nothing else.
      if (this.keypressPopupEnabled !== undefined) this.eventUpdateKeyState(event.data);
      else
        for (const data of this.getPresetAnnotationData(event.data))
          this.addValidPresetAnnotationToSampleInput(data, event.data.pressedAt);
    } else if (event.type === 'ShortcutKeyEventButtonAction') {
      const { annotationName, color, signalName, tags, pressedAt } = event.data;
      const named = tags.map(name => ({ name, type: '', channelId: '' }));
      this.addValidPresetAnnotationToSampleInput({ annotationName, color, signalName, tags: named }, pressedAt);
    }
  }

  getPresetAnnotationData(keys: KeyCombination): PresetAnnotationData[] {
    return this.presetAnnotationsData
      .filter(({ presetKey }) => sameKeys(presetKey, keys))
      .map(({ annotationName, tags, color, signalName }) => ({ annotationName, tags, color, signalName }));
  }
  getShortcutKeyData(): KeyCombination[] {
    return this.presetAnnotationsData.map(({ presetKey }) => presetKey);
  }

  addValidPresetAnnotationToSampleInput(data: PresetAnnotationData, pressedAt?: number): void {
    const recording = getShownRecording(this.project);
    const annotations = getAnnotations(recording?.dataset);
    if (!recording || !annotations) return;
    const place = this.findPlace(recording, data, pressedAt);
    if (typeof place === 'string') tellThatNothingWasMarked(place);
    if (typeof place !== 'object') return;
    const signalSet = getSignalSetFromAnnotationDropdownOption(recording.dataset, data.signalName);
    annotations.uaCreateAnnotationPreset(place, signalSet, data);
    this.tellOfLastAdded(data, annotations.mostRecentlyAddedAnnotation?.id);
  }

  /** Or why there is none; nothing where the same mark stands already. */
  private findPlace(
    recording: Recording,
    data: PresetAnnotationData,
    pressedAt: number | undefined,
  ): TickPosition | string | undefined {
    const isAnotherRecorded = getProjectAnnotationsModel(this.project)?.isAnotherRecorded ?? false;
    const refusal = whyNowHasNoPlace(recording, isAnotherRecorded);
    if (recording.isRecording) return getLivePlace(recording, pressedAt) ?? refusal;
    const place = findSelectedPlace(recording);
    // Former data can be marked while others are only monitored.
    const isInFormerData = place && place.blockIndex !== recording.dataset.datasetSys.samplingBlockIndex;
    if (refusal !== undefined && (isAnotherRecorded || !isInFormerData)) return refusal;
    if (!place) return kNoPlaceInSight;
    return this.isThere(place, recording, data) ? undefined : place;
  }

  private isThere(place: TickPosition, { dataset }: Recording, data: PresetAnnotationData): boolean {
    const next = makeTickPosition(place.blockIndex, place.offsetInBlock + 1);
    const there = getAnnotations(dataset)?.getAnnotationsInRange(place, next) ?? [];
    return there.some(annotation => this.duplicateAnnotation(annotation, data, place));
  }
  duplicateAnnotation(annotation: Annotation, data: PresetAnnotationData, position: TickPosition): boolean {
    const { annotationName, color, tags, signalName } = data;
    return (
      annotation.tickPos.isEqualTo(position) &&
      annotation.matches(annotationName, color, tags) &&
      getOptionValueFromSignalSetForAnnotationDropdown(annotation.signalSet) === signalName
    );
  }

  private tellOfLastAdded({ annotationName, signalName, color }: PresetAnnotationData, id: string | undefined): void {
    const model = getProjectAnnotationsModel(this.project);
    if (id !== undefined) {
      model?.setLastAdded({
        lastAddedAnnotationId: id,
        lastAddedAnnotationName: annotationName,
        lastAddedAnnotationSignal: signalName,
        lastAddedAnnotationColorIndex: color,
      });
    }
    void model?.emit({ type: kLastAddedAnnotationChanged });
  }

  // Editing. It takes effect at once and cannot be undone.

  @action addNewPreset(): void {
    const annotationName = localise('annotations-presets-project-model.add-new-preset.text', 'New Annotation');
    const presetKey = { keyCode: '', modifierKey: 0 };
    const stored = { presetKey, tags: [], color: 0, annotationName, signalName: kAllSignalsText };
    this.presetAnnotationsData.push(AnnotationPreset.read(stored));
    this.activeRow = this.presetAnnotationsData.length - 1;
  }
  @action deleteEntry(index: number): void {
    const preset = this.presetAnnotationsData[index];
    if (!preset) return;
    unregisterKeys(preset.presetKey);
    this.presetAnnotationsData = this.presetAnnotationsData.filter(other => other !== preset);
    this.activeRow = undefined;
  }
  @action updateAnnotationName(name: string, index: number): void {
    this.presetAnnotationsData[index].annotationName = name;
  }
  @action updateSignalName(signalName: string, index: number): void {
    this.presetAnnotationsData[index].signalName = signalName;
  }
  @action changeRowIconColor(index: number, color: number): void {
    this.presetAnnotationsData[index].color = color;
  }
  @action addNewTag({ name }: Pick<UITag, 'name'>, index: number): void {
    const preset = this.presetAnnotationsData[index];
    const { tags } = preset;
    if (tags.some(tag => tag.name === name && tag.type === 'GENERAL')) return;
    preset.tags = [...tags, { id: String(tags.length), name, type: 'GENERAL' }];
  }
  @action deleteTag(tagIndex: number, index: number): void {
    const preset = this.presetAnnotationsData[index];
    preset.tags = preset.tags.filter((_, place) => place !== tagIndex);
  }
  refreshInitialSignalNames(): void {
    for (const preset of this.presetAnnotationsData) preset.refreshInitialSignalName();
  }

  isEditable(index: number): boolean {
    return index === this.activeRow;
  }
  @action changeActiveRow(index: number): void {
    this.activeRow = index;
  }
  @action unselectAllRows(): void {
    this.activeRow = undefined;
  }
  /** After a click somewhere in the dialog. */
  checkRowFocusStatus(isOverRow: boolean): void {
    if (!isOverRow) this.unselectAllRows();
  }

  // Choosing keys

  isKeypressPopupEnabled(index: number): boolean {
    return index === this.keypressPopupEnabled;
  }
  @action enableKeyPressPopup(index: number): void {
    const { keyCode, modifierKey: modifierKeyCode } = this.presetAnnotationsData[index].presetKey;
    this.keypressPopupEnabled = index;
    this.keyState = { ...kNoKeys, keyCode, modifierKeyCode };
    findShell()?.shortcuts.registerAcceleratorShortcutsAsLocal();
  }
  @action disableKeyPressPopup(): void {
    this.keypressPopupEnabled = undefined;
    findShell()?.shortcuts.unregisterAcceleratorShortcutsAsLocal();
  }
  @action eventUpdateKeyState({ keyCode, modifierKey: modifierKeyCode }: KeyCombination): void {
    this.keyState = { keyCode, modifierKeyCode, isShortcutKey: true, isNoModifier: false };
  }
  @action updateKeyState(keys: {
    eventCode: string;
    eventKeyModifier: number;
    isShortcutKey: boolean;
    isNoModifier: boolean;
  }): void {
    const { eventCode: keyCode, eventKeyModifier: modifierKeyCode, isShortcutKey, isNoModifier } = keys;
    this.keyState = { keyCode, modifierKeyCode, isShortcutKey, isNoModifier };
  }
  get isShortcutKeyInScannerModal(): boolean {
    return this.keyState.isShortcutKey;
  }
  get isNoModifierInScannerModal(): boolean {
    return this.keyState.isNoModifier;
  }
  get isOnlyShiftKeyInScannerModal(): boolean {
    return this.keyState.modifierKeyCode === 4;
  }
  get getEventKeyModifier(): number {
    return this.keyState.modifierKeyCode;
  }
  get getEventCode(): string {
    return this.keyState.keyCode;
  }

  @action setPresetKeys(index: number): void {
    const preset = this.presetAnnotationsData[index];
    unregisterKeys(preset.presetKey);
    preset.presetKey = { keyCode: this.keyState.keyCode, modifierKey: this.keyState.modifierKeyCode };
    registerKeys(preset.presetKey);
  }
  @action clearPresetKeyCombo(index: number): void {
    const preset = this.presetAnnotationsData[index];
    unregisterKeys(preset.presetKey);
    preset.presetKey = { keyCode: '', modifierKey: 0 };
  }
}

/** Nobody expects a mark where he does not look: the chart keeps its selection while the user goes on to other places. */
function findSelectedPlace(recording: Recording): TickPosition | undefined {
  const { main } = getChartView(recording) ?? {};
  if (!main?.selection) return undefined;
  const { left = -1 } = getSelectionPlace(main) ?? {};
  return left < 0 ? undefined : annotationTickPosFromSelection(main.selection);
}

/** The shell counts, so that presets may share keys. One without keys has none to register. */
function registerKeys({ keyCode, modifierKey }: KeyCombination): void {
  const { shortcuts } = findShell() ?? {};
  if (!keyCode || !shortcuts || shortcuts.registerLocalShortcut(modifierKey, keyCode)) return;
  console.warn(
    `The shortcut with modifier key code ${modifierKey} and keyCode of ${keyCode} cannot be registered. This is unexpected behaviour.`,
  );
}
function unregisterKeys({ keyCode, modifierKey }: KeyCombination): void {
  if (keyCode) findShell()?.shortcuts.unregisterLocalShortcut(modifierKey, keyCode);
}

registerProjectPlugin<FullProject, AnnotationPresetsProjectModel>(kTypeId, {
  read: AnnotationPresetsProjectModel.read,
  write: model => model.write(),
});
