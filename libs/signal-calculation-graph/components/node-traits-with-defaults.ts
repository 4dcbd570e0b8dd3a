import { defaultDiagramTraits, type IDiagramTraits } from 'libs/diagram/diagram-traits';

/** For the content of a node that is drawn outside a diagram. */
export const nodeTraitsWithDefaults = (traits: Partial<IDiagramTraits> = {}): IDiagramTraits => ({
  ...defaultDiagramTraits(),
  inputYPositions: () => [],
  outputYPositions: () => [],
  nodeWidth: () => 10,
  nodeBorderColor: () => '#aaa',
  nodeContentPadding: () => ({ left: 0, right: 0, top: 0, bottom: 0 }),
  ...traits,
});
