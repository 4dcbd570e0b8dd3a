/** The buttons of a node. Those for its settings stand above it, while it is chosen or pointed at. */
import { FontIconButton } from 'libs/components/font-icon-button';
import { isEditableCalculationGraphDefinition } from 'libs/signal-calculation-definition/calculation-definition-interfaces';
import type { ToggleShowing } from 'libs/utility/toggle-showing';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { ComponentType } from 'react';
import type { GraphNode } from '../calculation-graph-types';
import type { FunctionNodeState } from '../node-types/function-node-state';
import { CalculationInfoPopup } from './calculation-info-popup';

const kNodeIconFontSize = 18;

/**
 * A node without settings leaves out the options and then gets only the delete button. The type
 * parameter ties the popup to the very kind of model it is paired with.
 */
interface NodeHeaderProps<Model extends ToggleShowing> {
  node: GraphNode;
  displayHeader: boolean;
  options?: { model: Model; Popup: ComponentType<{ model: Model }> };
}

/** It stays while its popup is open, which the pointer enters by leaving the node. */
export const NodeHeaderWithOptions = observer(function NodeHeaderWithOptions<Model extends ToggleShowing>({
  node,
  displayHeader,
  options,
}: NodeHeaderProps<Model>) {
  // Without options there is no popup to wait for, so the row goes as soon as displayHeader is
  // false. While displayHeader is true, showing is not read here; the change of that prop renders
  // again and reads it then.
  if (!displayHeader && !options?.model.showing) return null;
  return (
    <OverlayRow>
      {options && (
        <Anchor>
          <NodeOverlayOption iconId="vki-gears" title="Options" aria-label="Options" onClick={options.model.open} />
          <options.Popup model={options.model} />
        </Anchor>
      )}
      <DeleteNodeOverlayButton node={node} />
    </OverlayRow>
  );
}) as <Model extends ToggleShowing>(props: NodeHeaderProps<Model>) => React.JSX.Element | null;

/**
 * The button and the popup share the model that the function's state owns, so opening it concerns
 * this node alone.
 */
export const NodeFuncInfoOption = ({ state }: { state: FunctionNodeState }) => (
  <Anchor>
    <NodeOverlayOption
      iconId="vki-info-inverse"
      aria-label="calculation info"
      title="Details"
      onClick={state.calculationInfoPopupModel.open}
    />
    <CalculationInfoPopup model={state.calculationInfoPopupModel} calculationFunction={state.func} />
  </Anchor>
);

const DeleteNodeOverlayButton = ({ node }: { node: GraphNode }) => (
  <NodeOverlayOption
    iconId="vki-trash"
    aria-label="Delete"
    title="Delete"
    onClick={() => {
      // The host is looked up at the click. If it is not editable, the button is still shown but
      // the click does nothing.
      const { host } = node.state;
      if (isEditableCalculationGraphDefinition(host)) host.remove(node);
    }}
  />
);

/**
 * The hover colour is limited to enabled buttons, while the focus colour is not.
 */
export const NodeOverlayOption = styled(FontIconButton)`
  justify-content: center;
  width: 24px;
  height: 20px;
  padding: 0;
  color: ${({ theme }) => theme.diagramNodeHeaderOverlayColor};
  font-size: ${kNodeIconFontSize}px;
  cursor: pointer;

  &:hover:enabled,
  &:focus {
    color: ${({ theme }) => theme.hoveredDiagramNodeHeaderOverlayColor};
  }
`;

/**
 * Placed absolutely, the row takes no room in the node's layout. Its lower edge lies 2px above the
 * upper edge of the nearest positioned ancestor.
 */
const OverlayRow = styled.div`
  position: absolute;
  right: -8px;
  bottom: calc(100% + 2px);
  display: flex;
`;

/** Popups open at what they stand in. */
const Anchor = styled.span`
  position: relative;
  display: inline-flex;
`;
