/** Undoable removing and replacing of single generated regions, which their generator leaves out from then on. */
import type { RecordingOfDataset } from 'libs/chart-dataset/dataset-types';
import { ActionType, RecordingUserActionV2, userActionClass } from 'libs/undohistory/index';
import { getDatasetRegions } from 'libs/varn-regions/dataset-regions-access';
import { Region } from 'libs/varn-regions/region';
import { generateRegionId } from 'libs/varn-regions/regions-interfaces';
import { z } from 'zod';
import { currentGenerators } from './current-generators';
import { getGeneratedRegionId, makeSyntheticRegionId } from './synthetic-region-id';

interface Inputs {
  index: number;
  regionId: string;
  generatorName: string;
}

/**
 * Spread into the schemas of both actions below, so a field added here becomes part of the stored
 * form of both.
 */
const fields = { index: z.number(), regionId: z.string(), generatorName: z.string() };

abstract class GeneratedRegionAction extends RecordingUserActionV2<RecordingOfDataset, Inputs> {
  index = -1;
  regionId = '';
  generatorName = '';

  getActionType() {
    return ActionType.Region;
  }
  protected get longDescriptionText(): string {
    return `Originally created by ${this.generatorName}`;
  }
  /** Within its generator and recording, whose names may have changed since. */
  protected get localId(): string {
    // Only this part of the stored id is compared with exclusions. The lookups below take the
    // generator's name and the recording's id from their present state instead.
    return getGeneratedRegionId(this.regionId) ?? '';
  }
  /**
   * Undefined without a list or when no generator stands at the index, as with the initial -1.
   * Excluding and including then do nothing.
   */
  protected get exclusions() {
    return currentGenerators.get()?.generators[this.index]?.exclusions;
  }
  /**
   * An exclusion matches only when both recording and local id agree, since two recordings can
   * hold the same local id. Gives -1 when nothing matches.
   */
  private get exclusionIndex(): number {
    const { id: recordingId } = this.getRecording();
    return (
      this.exclusions?.findLastIndex(({ recording, id }) => recording === recordingId && id === this.localId) ?? -1
    );
  }

  protected exclude(): void {
    const { exclusions, localId: id } = this;
    // Keeps a second entry for the same region from being added when it is excluded already.
    if (!exclusions || this.exclusionIndex >= 0) return;
    currentGenerators.get()?.setExclusions(this.index, [...exclusions, { recording: this.getRecording().id, id }]);
  }
  protected include(): void {
    const { exclusions, exclusionIndex } = this;
    if (!exclusions || exclusionIndex < 0) return;
    // toSpliced makes a new array, so the generator's present one is not changed in place. With
    // exclusions a, b, c and index 1, the generator gets a, c.
    currentGenerators.get()?.setExclusions(this.index, exclusions.toSpliced(exclusionIndex, 1));
  }
}

@userActionClass('83c22476-b090-4e19-aadb-c11bf8c4d72c', 'Remove generated region')
export class DeleteGeneratedRegionAction extends GeneratedRegionAction {
  static schema = z.object(fields);

  getDescriptions() {
    return { short: 'Remove generated region', long: this.longDescriptionText };
  }
  do(): void {
    this.exclude();
  }
  undo(): void {
    this.include();
  }
}

@userActionClass('ba7a9921-97ac-4dc4-834e-30403bea3fd3', 'Modify generated region')
export class ModifyGeneratedRegionAction extends GeneratedRegionAction {
  /**
   * The default is a function, so zod makes a fresh id for each record that lacks one.
   */
  static schema = z.object({ ...fields, newRegionId: z.string().default(generateRegionId) });
  /** Stored, as later actions on the new region know it by its id. Records of earlier versions lack it. */
  newRegionId = '';

  /**
   * The id is made once, with the inputs, and not in do. A redo thus brings the region back under
   * the same id.
   */
  override storeInputs(inputs: Inputs): void {
    super.storeInputs(inputs);
    this.newRegionId = generateRegionId();
  }
  getDescriptions() {
    return { short: 'Modify generated region', long: this.longDescriptionText };
  }
  do(): void {
    const { dataset, id: recordingId } = this.getRecording();
    const regions = getDatasetRegions(dataset);
    const generator = currentGenerators.get()?.generators[this.index];
    const generated = generator && regions.getRegion(makeSyntheticRegionId(generator.name, recordingId, this.localId));
    // Leaves before anything is changed, so a region that cannot be found is not excluded either.
    if (!generated) return;
    const region = Region.create(this.newRegionId);
    region.set(generated);
    // Set after the copying, so that the region ends up with the new id whatever was taken over
    // from the generated one.
    region.setId(this.newRegionId);
    region.syncWithDataset(dataset);
    // Comes after the lookup and the copying, because the generator leaves the region out once it
    // is excluded.
    this.exclude();
    regions.addRegionToCollections(region.id, region);
    regions.setActiveRegion(this.newRegionId);
  }
  undo(): void {
    const regions = getDatasetRegions(this.getRecording().dataset);
    // Without an editable new region, nothing is undone. This covers a do that found no region,
    // and it keeps the generated region from appearing beside a copy that has to stay.
    if (!regions.getRegion(this.newRegionId)?.editable) return;
    regions.deleteRegion(this.newRegionId);
    this.include();
  }
}
