/** What stands inside the nodes of a calculation, by the kind of node. */

import { Glyph } from 'libs/components/glyph';
import { MultiColumnDropdownSelector } from 'libs/components/list/components/multi-column-dropdown';
import { kNodeDragGripperWidth } from 'libs/diagram/components/diagram-constants';
import type { NodeContentProps } from 'libs/diagram/components/node-view-content';
import { kErrorColor, kLineColor } from 'libs/diagram/components/svg-components';
import { localise } from 'libs/localisation/localise';
import { kAutoCalculateParam } from 'libs/signal-calculation/calculation-interfaces';
import type { FunctionInput } from 'libs/signal-calculation-functions/calculation-function-types';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { ComponentType, ReactNode } from 'react';
import { kInlineParameterValue, kParamValueWidth, kTextParamValueWidth } from '../calculation-graph-constants';
import { inputHasConnection } from '../calculation-graph-queries';
import {
  type FunctionNode,
  type GraphNode,
  isFunctionNode,
  isOutputNode,
  isParameterNode,
  isSourceNode,
} from '../calculation-graph-types';
import { hasValueControl } from '../graph-node-model';
import { isInputParamAString, isInputParamAuto } from '../input-param-types';
import type { OutputNodeState } from '../node-types/output-node-state';
import type { SourceNodeState } from '../node-types/source-node-state';
import { Parameter } from './graph-node-parameter-inputs';
import { OutputOptionsPopup, ParameterOptionsPopup, SourceOptionsPopup } from './node-option-popups';
import { NodeFuncInfoOption, NodeHeaderWithOptions } from './node-overlay-options';

const kChooseSignal = localise('calculation-node.choose-signal', 'Choose signal');
const kInputSignal = localise('calculation-node.input-signal', 'Input signal');
const kOutputSignal = localise('calculation-node.output-signal', 'Output signal');

export function componentForCalculationNodeContentType(nodeType: string): ComponentType<NodeContentProps> {
  const node = { type: nodeType };
  if (isSourceNode(node)) return SourceNodeContent;
  if (isFunctionNode(node)) return FunctionNodeContent;
  return isOutputNode(node) ? OutputNodeContent : ParameterNodeContent;
}

const SourceNodeContent = observer(function SourceNodeContent(props: NodeContentProps) {
  const node = props.node as unknown as GraphNode;
  if (!isSourceNode(node)) return null;
  const { state } = node;
  const { channelsList, signalName, displayName } = state;
  const { length } = channelsList.columns;
  return (
    <Box data-testid={displayName} title={state.description || undefined}>
      <Header {...props} options={{ model: state.popupOptions, Popup: SourceOptionsPopup }} />
      <Line data-testid="graph-node-content">
        {props.selectable && <Gripper />}
        {node.outputs.length > 0 && <SignalVisibility state={state} color={props.traits.nodeBorderColor(props.node)} />}
        {length > 0 ? (
          <MultiColumnDropdownSelector
            key={displayName}
            model={channelsList}
            title={`${displayName}: ${kChooseSignal}`}
            itemAriaLabel={kChooseSignal}
            currentValue={signalName ?? kChooseSignal}
            width={length > 1 ? 330 : 180}
          />
        ) : (
          <Centered>{signalName ?? kInputSignal}</Centered>
        )}
      </Line>
    </Box>
  );
});

const ParameterNodeContent = observer(function ParameterNodeContent(props: NodeContentProps) {
  const node = props.node as unknown as GraphNode;
  if (!isParameterNode(node)) return null;
  const { state } = node;
  const isText = typeof state.default === 'string';
  return (
    <Box role="group" aria-label={state.displayName} data-testid="parameter" title={state.description || undefined}>
      <Header {...props} options={{ model: state.popupOptions, Popup: ParameterOptionsPopup }} />
      {props.selectable ? (
        <Line data-testid="graph-node-content">
          <Gripper />
          <Labelled>
            <Label>{state.displayName}</Label>
            <Parameter
              key={state.displayName}
              attributes={undefined}
              paramInfo={{ range: state.range, numberType: state.numberType }}
              value={state.default}
              placeholder="Value"
              onFocus={props.onFocus}
              setValue={text => state.updateValue(text === '' ? undefined : isText ? text : Number(text))}
            />
          </Labelled>
        </Line>
      ) : (
        <Line data-testid="graph-node-content">
          <Centered>{localise('calculation-node.parameter', 'Parameter')}</Centered>
        </Line>
      )}
    </Box>
  );
});

const OutputNodeContent = observer(function OutputNodeContent(props: NodeContentProps) {
  const node = props.node as unknown as GraphNode;
  if (!isOutputNode(node)) return null;
  const { state } = node;
  const name = state.signal?.displayName || state.requestedSignalName || '';
  const { dropzoneNotch, candidateConnection, candidateIsValid } = props.dragDrop ?? {};
  const isDropzone = candidateConnection !== undefined && dropzoneNotch?.node === props.node;
  return (
    <Box data-testid="graph-node-content" title={state.description || name || kOutputSignal}>
      <Header {...props} options={{ model: state.popupOptions, Popup: OutputOptionsPopup }} />
      <Line>
        {node.inputs.length > 0 && <SignalVisibility state={state} color={props.traits.nodeBorderColor(props.node)} />}
        <OutputName $highlight={isDropzone ? (candidateIsValid ? 'highlight' : 'error') : undefined}>
          {name || kOutputSignal}
        </OutputName>
        {props.selectable && <Gripper />}
      </Line>
      <ErrorOf state={state} />
    </Box>
  );
});

const kOperators: Readonly<Record<string, string>> = {
  Add: 'vki-math-add',
  Subtract: 'vki-math-subtract',
  Multiply: 'vki-math-multiply',
  Divide: 'vki-math-divide',
};

interface FunctionNodeContentProps extends NodeContentProps {
  /** In place of the node's. */
  name?: string;
  /** Inputs that cannot be set now. */
  isLocked?(input: FunctionInput): boolean;
  /** For the end of the line that the user is dragging. */
  stateOfLabel?(kind: 'input' | 'output', index: number): 'highlight' | 'error' | undefined;
}

export const FunctionNodeContent = observer(function FunctionNodeContent({
  name,
  isLocked,
  stateOfLabel,
  ...props
}: FunctionNodeContentProps) {
  const node = props.node as unknown as GraphNode;
  if (!isFunctionNode(node)) return null;
  const { func, isArithmetic, displayName, error } = node.state;
  const headerHeight = props.traits.nodeHeaderHeight(props.node);
  const inputRows = props.traits.inputYPositions(props.node);
  const outputRows = props.traits.outputYPositions(props.node);
  return (
    <Box data-testid={displayName} title={func.description}>
      <Header {...props} />
      {isArithmetic ? (
        <Operator>
          <Glyph iconId={kOperators[func.name]} />
        </Operator>
      ) : (
        <FunctionHeader style={{ height: headerHeight }}>
          {/* The node's own name is that of the function in scripts, with a number where there are several. */}
          <Name title={error}>{name ?? displayName.replace(func.name, func.displayName ?? func.name)}</Name>
          {!props.disableInput && <NodeFuncInfoOption state={node.state} />}
        </FunctionHeader>
      )}
      {func.inputs.map((input, index) => (
        <Placed key={input.name} style={{ top: headerHeight + (inputRows[index] ?? 0) }}>
          <Label title={input.description} $state={stateOfLabel?.('input', index)}>
            {input.name}
          </Label>
          {hasValueControl(input) && (
            <ValueOfInput
              {...props}
              disableInput={props.disableInput || isLocked?.(input)}
              owner={node}
              index={index}
            />
          )}
        </Placed>
      ))}
      {!isArithmetic &&
        func.outputs?.map((output, index) => (
          <Placed key={output.name} style={{ top: headerHeight + (outputRows[index] ?? 0) }}>
            <OutputLabel title={output.description} $state={stateOfLabel?.('output', index)}>
              {output.name}
            </OutputLabel>
          </Placed>
        ))}
      {/* An arrow may stand there instead, and the owner says what is wrong. */}
      {props.traits.nodeConnectionStyle === 'bezier' && <ErrorOf state={node.state} />}
    </Box>
  );
});

const ValueOfInput = observer(function ValueOfInput({
  owner,
  index,
  disableInput,
  onFocus,
}: NodeContentProps & { owner: FunctionNode; index: number }) {
  const { state } = owner;
  const input = state.func.inputs[index];
  if (!input) return null;
  const { name, attributes } = input;
  const isConnected = inputHasConnection(owner, index);
  const value = state.getInputValue(input) ?? (isInputParamAuto(attributes) ? kAutoCalculateParam : input.default);
  return (
    <Field
      role="group"
      aria-label={name}
      style={{ width: isInputParamAString(attributes) ? kTextParamValueWidth : kParamValueWidth }}
    >
      <Parameter
        attributes={attributes}
        paramInfo={input}
        value={isConnected ? '' : value}
        disableInput={disableInput || isConnected}
        onFocus={onFocus}
        setValue={text => state.onParameterValueChanged(name, text, index)}
      />
    </Field>
  );
});

type OptionsOfHeader = Parameters<typeof NodeHeaderWithOptions>[0]['options'];

const Header = ({ node, selectable, isSelected, isHovered, options }: NodeContentProps & { options?: object }) => (
  <NodeHeaderWithOptions
    node={node as unknown as GraphNode}
    displayHeader={selectable && (isSelected || isHovered)}
    options={options as OptionsOfHeader}
  />
);

/** Whether the preview shows the signal. */
const SignalVisibility = observer(function SignalVisibility({
  state,
  color,
}: {
  state: SourceNodeState | OutputNodeState;
  color: string;
}) {
  const isVisible = state.isOutputSignalVisible(0);
  return (
    <Dot
      type="button"
      aria-label={`${state.displayName}: ${localise('calculation-node.show', 'Show in preview')}`}
      title={localise('calculation-node.show', 'Show in preview')}
      aria-pressed={isVisible}
      style={{ borderColor: color, background: isVisible ? color : 'transparent' }}
      onClick={() => state.toggleOutputSignalVisible(0)}
    />
  );
});

const ErrorOf = observer(function ErrorOf({ state }: { state: { error: string | undefined } }) {
  if (!state.error) return null;
  return (
    <TrailRow role="img" aria-label={state.error} title={state.error}>
      <Glyph iconId="vki-warning" />
    </TrailRow>
  );
});

const Box = styled.div`
  position: relative;
  display: flex;
  flex-direction: column;
  justify-content: center;
  width: 100%;
  height: 100%;

  input,
  select {
    height: ${kInlineParameterValue}px;
    min-width: 0;
    padding: 0 4px;
    font-size: 12px;
  }
  select {
    width: 100%;
    padding-right: 16px;
  }
  [aria-haspopup='dialog'] {
    height: 24px;
    padding: 0 4px 0 6px;
  }
`;

const Line = styled.div`
  display: flex;
  align-items: center;
  gap: 4px;
  min-width: 0;
`;

const Labelled = styled.div`
  flex: 1;
  min-width: 0;
`;

const Centered = ({ children }: { children: ReactNode }) => <CenteredText>{children}</CenteredText>;
const CenteredText = styled.span`
  flex: 1;
  min-width: 0;
  overflow: hidden;
  text-align: center;
  text-overflow: ellipsis;
  white-space: nowrap;
`;

/** Says whether the connection that is being dragged may end there. */
const OutputName = styled(CenteredText)<{ $highlight: 'highlight' | 'error' | undefined }>`
  border-radius: 4px;
  box-shadow: ${({ $highlight }) =>
    $highlight ? `0 0 0 1px ${$highlight === 'error' ? kErrorColor : kLineColor}` : 'none'};
`;

const Label = styled.span<{ $state?: 'highlight' | 'error' | undefined }>`
  display: block;
  flex: 1;
  min-width: 0;
  overflow: hidden;
  color: ${({ theme, $state }) =>
    $state ? theme.otherColor($state === 'error' ? 'danger' : 'accent') : theme.textColor(2)};
  text-overflow: ellipsis;
  white-space: nowrap;
`;
const OutputLabel = styled(Label)`
  text-align: right;
`;

const FunctionHeader = styled.div`
  position: absolute;
  top: 0;
  left: 0;
  right: -6px;
  display: flex;
  align-items: center;
  color: ${({ theme }) => theme.functionHeaderColor};
`;
const Name = styled.span`
  flex: 1;
  min-width: 0;
  overflow: hidden;
  font-weight: 500;
  text-overflow: ellipsis;
  white-space: nowrap;
`;

/** The rows lie level with the notches. */
const Placed = styled.div`
  position: absolute;
  left: 0;
  right: 0;
  display: flex;
  align-items: center;
  gap: 4px;
`;

const Field = styled.div`
  display: flex;
  flex: none;
  height: ${kInlineParameterValue}px;
`;

const Operator = styled.div`
  position: absolute;
  top: 50%;
  left: 14px;
  font-size: 14px;
  translate: 0 -50%;
`;

const Dot = styled.button`
  position: relative;
  flex: none;
  width: 10px;
  height: 10px;
  padding: 0;
  border: 2px solid;
  border-radius: 50%;
  cursor: pointer;

  /* Larger to press than it looks. */
  &::after {
    position: absolute;
    inset: -7px;
    content: '';
  }
  &:focus-visible {
    outline: 1px solid ${({ theme }) => theme.focusColor};
    outline-offset: 1px;
  }
`;

/** By which the node is taken: the rest of it is a field. */
const Gripper = styled.span`
  flex: none;
  width: ${kNodeDragGripperWidth - 4}px;
  height: 16px;
  background: radial-gradient(circle, ${({ theme }) => theme.nodeFlowIndicator} 1px, transparent 1.5px) 0 0 / 3px 4px;
`;

const TrailRow = styled.div`
  position: absolute;
  right: -38px;
  bottom: 4px;
  color: ${({ theme }) => theme.otherColor('warning')};
  font-size: 18px;
`;
