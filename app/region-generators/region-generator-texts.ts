/*
 * Holds the key of the view and the texts shown in its tabs, lists and menus. The texts are looked
 * up once, when the module is first loaded, so the language has to be settled before that; a later
 * switch does not alter them.
 */
import { kRegionGeneratorTitle } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';

/** Of the view, also in the layout of stored projects: never change it. */
export const kRegionGeneratorKey = 'Region Generator';

/**
 * Passed on unchanged, so that the view can take its title from here with the other texts.
 */
export { kRegionGeneratorTitle };
export const kListTabTitle = localise('region-generator.generator.tab-title', 'Generators');
export const kGeneratorTabTitle = localise('region-generator.editor.tab-title', 'Edit Generator');
export const kToggleGeneratorTitle = localise('region-generator.toggle', 'Switch generator on or off');
export const kRegionType = localise('region-generator.region-type', 'Region type');
export const kNotSet = localise('region-generator.not-set', 'not set');
export const kEditGeneratorTitle = localise('region-generator.edit', 'Edit generator');
export const kEditRegionGenerator = localise('region-generator.menu.edit', 'Edit region generator');
export const kRemoveGeneratedRegion = localise('region-generator.menu.remove', 'Remove generated region');
export const kModifyGeneratedRegion = localise('region-generator.menu.modify', 'Convert to editable region');
