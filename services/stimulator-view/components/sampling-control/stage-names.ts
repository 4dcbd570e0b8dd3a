import type { StimulatorProtocol } from '../../stimulator-protocol';
import { areStageNamesEqual } from '../../util/stimulator-types-and-utilities';

type HasStages = { readonly name: string; readonly stages: readonly { readonly name: string }[] };

/** The stages that can be chosen for all of the protocols at once, and those that some of them lack. There is at least one. */
export function getNameLists(protocols: readonly (HasStages | StimulatorProtocol)[]) {
  const lists = protocols.map(({ name, stages }) => ({ protocolName: name, names: stages.map(stage => stage.name) }));
  const has = (names: readonly string[], name: string) => names.some(other => areStageNamesEqual(other, name));
  const namesSharedByAll = (lists[0]?.names ?? []).filter(name => lists.every(({ names }) => has(names, name)));
  const otherNames = [...new Set(lists.flatMap(({ names }) => names))].filter(name => !has(namesSharedByAll, name));
  return {
    namesSharedByAll,
    namesPartiallySharedWithMissingProtocolList: otherNames.map(name => ({
      name,
      missingProtocolNames: lists.filter(({ names }) => !has(names, name)).map(({ protocolName }) => protocolName),
    })),
  };
}
