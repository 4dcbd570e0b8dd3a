/** Old actions on regions, searches and the time display, as the audit of a project describes them. */
import { SysTimeMode } from 'engine/protocol/enums/time';
import { current } from '../../current-models';
import { actionRecord, number, refersTo, refersToAll, text } from './action-record';
import { secondsIntoBlock, tickPosition } from './annotation-records';

interface Named {
  name: string;
}
interface RegionType {
  type: string;
}

export const UpdatePrototypeRegionNameAction = actionRecord(
  'UpdatePrototypeRegionNameAction',
  { originalName: text, name: text },
  { short: 'Rename region type', long: ({ originalName, name }) => `From ${originalName} to ${name}` },
);

/**
 * The `??` covers a stored region type without a `type`, although the interface calls it required;
 * the text then keeps an empty pair of quotes.
 */
export const UpdatePrototypeRegionColorAction = actionRecord(
  'UpdatePrototypeRegionColorAction',
  { actionSubject: refersTo<RegionType>() },
  { short: ({ actionSubject }) => `Update '${actionSubject.type ?? ''}' color`, long: () => '' },
);

export const SetTypeActionLegacy = actionRecord(
  'SetTypeActionLegacy',
  { originalPrototype: refersTo<RegionType | undefined>(), newPrototype: refersTo<RegionType | undefined>() },
  {
    short: 'Change region type',
    // Either side may be missing, for a region that had no type before or has none after. Going
    // from no type to 'Burst' reads 'From none to Burst'.
    long: ({ originalPrototype, newPrototype }) =>
      `From ${originalPrototype?.type ?? 'none'} to ${newPrototype?.type ?? 'none'}`,
  },
);

/**
 * These four calls run while the module loads and can stand above the helpers because function
 * declarations are hoisted. Seconds and ticks need separate helpers, since the two kinds of record
 * store different fields.
 */
export const SetLeftSecondsAction = edgeInSeconds('SetLeftSecondsAction', 'Set region start position');
export const SetRightSecondsAction = edgeInSeconds('SetRightSecondsAction', 'Set region end position');
export const SetLeftTickPosAction = edgeInTicks('SetLeftTickPosAction', 'Adjust region start position');
export const SetRightTickPosAction = edgeInTicks('SetRightTickPosAction', 'Adjust region end position');

export const LegacyCreateRegionFromSelectionAction = actionRecord(
  'LegacyCreateRegionFromSelectionAction',
  { selection: refersTo<{ isAllChannels: boolean }>() },
  {
    short: 'Create region from selection',
    long: ({ selection }) => (selection.isAllChannels ? 'across all channels' : 'across a single channel'),
  },
);

export const LegacyDeleteRegionAction = actionRecord(
  'LegacyDeleteRegionAction',
  { region: refersTo<RegionType & { tags: readonly Named[] }>() },
  {
    short: ({ region }) => `Remove region: ${region.type ?? ''}`,
    // Tag names are joined in stored order, and a region without tags gives an empty text.
    long: ({ region }) => region.tags.map(({ name }) => name).join(', '),
  },
);

export const SetActiveRegionAction = actionRecord(
  'SetActiveRegionAction',
  { activeRegionId: text, activeRegionType: text, regionDescription: text },
  {
    // An empty id means that the selection was cleared. Both texts test the id and not the type or
    // the description, so those may still be filled without being shown.
    short: ({ activeRegionId, activeRegionType }) =>
      activeRegionId ? `Select region: ${activeRegionType}` : 'Clear region',
    long: ({ activeRegionId, regionDescription }) => (activeRegionId ? regionDescription : ''),
  },
);

export const SwitchToRegionInChartViewAction = actionRecord(
  'SwitchToRegionInChartViewAction',
  {
    regionId: { ...text, initial: () => 'not set' },
    regionTagsList: text,
    originalSearchTags: refersToAll<Named>(),
  },
  { short: 'Select region', long: ({ regionTagsList }) => regionTagsList },
);

interface SearchModel {
  addTag(tag: Named): void;
  removeTag(tag: Named): void;
}
/**
 * One field map serves both search tag records, so a field added here is added to both.
 */
const searchTag = { actionSubject: refersTo<SearchModel>(), tag: refersTo<Named>() };
/**
 * Takes the search model first and the tag second. The model may be undefined, and it is passed on
 * unchecked.
 */
const withSearchTag = (actionSubject: SearchModel | undefined, tag: Named) => ({ actionSubject, tag });

export const AddSearchTagInRegionsViewAction = actionRecord('AddSearchTagInRegionsViewAction', searchTag, {
  short: 'Add search tag to Region view',
  long: ({ tag }) => tag.name,
  make: withSearchTag,
  // `do` and `undo` are the mirror image of those in the delete record below: what one adds, the
  // other removes. Both need the search model in `actionSubject`.
  do: ({ actionSubject, tag }) => actionSubject.addTag(tag),
  undo: ({ actionSubject, tag }) => actionSubject.removeTag(tag),
});

export const DeleteSearchTagInRegionsViewAction = actionRecord('DeleteSearchTagInRegionsViewAction', searchTag, {
  short: 'Remove tag from Region view search',
  long: ({ tag }) => tag.name,
  make: withSearchTag,
  do: ({ actionSubject, tag }) => actionSubject.removeTag(tag),
  undo: ({ actionSubject, tag }) => actionSubject.addTag(tag),
});

export const SetActiveSearchAction = actionRecord(
  'SetActiveSearchAction',
  { search: refersTo<{ searchType: string }>() },
  { short: 'Set active search', long: ({ search }) => `To ${current('getSearchLabel')(search.searchType)}` },
);

export const DeleteSearchTagAction = actionRecord(
  'DeleteSearchTagAction',
  { tag: refersTo<Named>() },
  { short: 'Delete tag from search', long: ({ tag }) => tag.name },
);

export const SaveSearchAction = savedSearch('SaveSearchAction', 'Save search');
export const DeleteSearchAction = savedSearch('DeleteSearchAction', 'Delete saved search');

export const LegacySetTimeDisplayModeAction = actionRecord(
  'LegacySetTimeDisplayModeAction',
  { timeMode: number },
  { short: 'Set time display mode', long: ({ timeMode }) => `to ${describeTimeMode(timeMode)}` },
);

function edgeInSeconds(name: string, short: string) {
  // `secondsIntoBlock` receives the whole record, so the field names here must stay those it
  // reads.
  return actionRecord(name, { secondsFromStartOfBlock: number, blockIndex: number }, { short, long: secondsIntoBlock });
}

/** The record holds ticks alone, and nothing tells their length: the block has to do. */
function edgeInTicks(name: string, short: string) {
  return actionRecord(
    name,
    { position: tickPosition },
    {
      short,
      // Block indexes count from 0, so `blockIndex` 0 reads 'in block 1'.
      long: ({ position }) => `in block ${position.blockIndex + 1}`,
    },
  );
}

function savedSearch(name: string, short: string) {
  return actionRecord(
    name,
    { tags: refersToAll<Named>() },
    {
      short,
      // The array is turned into text by the template, which joins with a comma and no space: tags
      // 'a' and 'b' give "With tags: 'a','b'".
      long: ({ tags }) => `With tags: ${tags.map(tag => `'${tag.name}'`)}`,
    },
  );
}

/**
 * Start of file is the fallback as well as a mode: undefined and any value other than the two
 * tested here end up there.
 */
function describeTimeMode(mode: number | undefined): string {
  if (mode === SysTimeMode.kFromStartOfBlock) return 'From Start of Block';
  return mode === SysTimeMode.kTimeOfDay ? 'Time of Day' : 'From Start of File';
}
