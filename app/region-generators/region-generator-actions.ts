/** Undoable changes of the list of region generators. Without a list, as when it could not be loaded, they change nothing. */
import { ActionType, ProjectUserActionV2, userActionClass } from 'libs/undohistory/index';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { z } from 'zod';
import { currentGenerators } from './current-generators';
import { type RegionGenerator, RegionGeneratorSchema } from './region-generator';
import type { RegionGeneratorList } from './region-generator-list';

/**
 * The fields below share this one object as their initial value, so it must not be changed in
 * place.
 */
const kNoGenerator: RegionGenerator = { name: '', enabled: false, generatorType: '', exclusions: [] };

abstract class GeneratorListAction<Inputs extends object> extends ProjectUserActionV2<FullProject, Inputs> {
  getActionType() {
    return ActionType.Region;
  }
  /**
   * Fetched at each use and not kept, so an action that is undone later works on the list that is
   * current then.
   */
  protected get list(): RegionGeneratorList | undefined {
    return currentGenerators.get();
  }
}

const CreateSchema = z.object({ generator: RegionGeneratorSchema });

@userActionClass('cb990e87-5490-4cf9-969e-b8e6b555c35a', 'Create region generator')
export class CreateRegionGeneratorAction extends GeneratorListAction<z.infer<typeof CreateSchema>> {
  static schema = CreateSchema;
  generator = kNoGenerator;

  getDescriptions() {
    return { short: 'Create region generator', long: this.generator.name };
  }
  do(): void {
    this.list?.addGenerator(this.generator);
  }
  /**
   * The position is looked up by name, as the action stores no index. This relies on names being
   * unique in the list, since the first match is deleted.
   */
  undo(): void {
    const { list } = this;
    list?.deleteGenerator(list.generators.findIndex(({ name }) => name === this.generator.name));
  }
}

const DeleteSchema = z.object({ generator: RegionGeneratorSchema, index: z.number() });

@userActionClass('12d00d1b-5de3-46e6-a30e-3931b35f61d8', 'Delete region generator')
export class DeleteRegionGeneratorAction extends GeneratorListAction<z.infer<typeof DeleteSchema>> {
  static schema = DeleteSchema;
  generator = kNoGenerator;
  index = -1;

  getDescriptions() {
    return { short: 'Delete region generator', long: this.generator.name };
  }
  do(): void {
    this.list?.deleteGenerator(this.index);
  }
  /**
   * Puts the generator back at its old index and not at the end, because other stored actions
   * refer to generators by index.
   */
  undo(): void {
    this.list?.addGenerator(this.generator, this.index);
  }
}

const EditSchema = z.object({
  generator: RegionGeneratorSchema,
  oldGenerator: RegionGeneratorSchema,
  index: z.number(),
});

/**
 * Stores the generator as a whole before and after the edit, exclusions included, and swaps one
 * for the other.
 */
@userActionClass('06c2bef4-08ec-41d7-bc62-ff5d98b904a0', 'Edit region generator')
export class EditRegionGeneratorAction extends GeneratorListAction<z.infer<typeof EditSchema>> {
  static schema = EditSchema;
  generator = kNoGenerator;
  oldGenerator = kNoGenerator;
  index = -1;

  getDescriptions() {
    return { short: 'Edit region generator', long: this.generator.name };
  }
  do(): void {
    this.set(this.generator);
  }
  undo(): void {
    this.set(this.oldGenerator);
  }
  /**
   * Serves both directions. The index stays valid across a renaming, which a lookup by name would
   * not.
   */
  private set(generator: RegionGenerator): void {
    this.list?.setGenerator(this.index, generator);
    // Compares the two stored generators and not the one passed in, so that undoing a renaming
    // goes on to the recordings as well.
    if (this.generator.name === this.oldGenerator.name) return;
    // Files of recordings hold what is left out there under the generator's name, and have no line of this.
    const recordings = new Set(generator.exclusions.map(({ recording }) => recording));
    // Marks the recordings concerned as changed, so that the new name can reach their files. With
    // exclusions in r1, r1 and r2, the set holds r1 and r2, and other recordings are left alone.
    // Holders that have no recording at present are passed over.
    for (const holder of this.getProject().recordings.recordingHolders) {
      if (holder.recording && recordings.has(holder.recordingId)) holder.storage?.noteChange();
    }
  }
}

const EnableSchema = z.object({ generatorName: z.string(), enable: z.boolean() });

/**
 * Stores the name and the wanted state only, so other settings of the generator are not touched by
 * undo.
 */
@userActionClass('867491f1-e1c9-4d3f-81a5-4239471df13f', 'Enable region generator')
export class EnableRegionGeneratorAction extends GeneratorListAction<z.infer<typeof EnableSchema>> {
  static schema = EnableSchema;
  generatorName = '';
  enable = false;

  getDescriptions() {
    return { short: `${this.enable ? 'Enable' : 'Disable'} region generator`, long: this.generatorName };
  }
  do(): void {
    this.setEnabled(this.enable);
  }
  /**
   * Sets the opposite of the stored state and not a remembered one, so the action is meant for a
   * generator whose state it really changes.
   */
  undo(): void {
    this.setEnabled(!this.enable);
  }
  private setEnabled(enabled: boolean): void {
    const { list } = this;
    // Stays -1 without a list or a generator of that name. Nothing is found at that index, and the
    // action ends without a change.
    const index = list?.generators.findIndex(({ name }) => name === this.generatorName) ?? -1;
    const generator = list?.generators[index];
    // Hands over a copy that differs only in the switch, instead of changing the generator in the
    // list.
    if (generator) list.setGenerator(index, { ...generator, enabled });
  }
}
