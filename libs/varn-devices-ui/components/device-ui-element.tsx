import { kUIDisabledOpacity } from 'app/theme/theme-interfaces';
import { Text } from 'libs/components/text/text';
import { DataPreview } from 'libs/varn-data-preview/data-preview';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type {
  DeviceUIElementDescription,
  DeviceUIHeaderElement,
  DeviceUIMessageElement,
  DeviceUIReadOnlyElement,
  StatusCallback,
} from '../device-ui-elements';
import type { ReadonlyView } from '../settings-views';
import { DeviceUIAction } from './device-ui-action';
import { DeviceUIAdjustableValue } from './device-ui-adjustable-value';
import { DeviceUIMultiStepAction } from './device-ui-multi-step-action';
import { type ChangeSetting, DeviceUISetting } from './device-ui-setting';
import { ElementRow } from './element-row';
import type { SignalDataPreviewModel } from './signal-data-preview-model';

interface DeviceUIElementProps {
  element: DeviceUIElementDescription;
  settingsArea: Pick<ReadonlyView, 'readOnly' | 'settingsHolder'>;
  /** By the whole panel. */
  disabled: boolean;
  hasPreview: boolean;
  onChange: ChangeSetting;
  onStatus: StatusCallback;
}

export function DeviceUIElement(props: DeviceUIElementProps) {
  const { element, settingsArea, disabled, hasPreview, onChange, onStatus } = props;
  const { readOnly, settingsHolder } = settingsArea;
  const cannotChange = disabled || readOnly;
  switch (element.type) {
    case 'header':
      return <DeviceUIHeader element={element} hasGroupLines={!hasPreview} />;
    case 'device-name':
      return <DeviceUIHeader element={element} hasGroupLines={false} />;
    case 'message':
      return <DeviceUIMessage element={element} />;
    case 'setting':
      return (
        <DeviceUISetting element={element} disabled={cannotChange || element.disabled === true} onChange={onChange} />
      );
    case 'adjustable-value':
      return <DeviceUIAdjustableValue element={element} disabled={cannotChange} />;
    case 'read-only-value':
      return <DeviceUIReadOnly element={element} />;
    case 'action':
      return (
        <DeviceUIAction element={element} settingsHolder={settingsHolder} disabled={cannotChange} onStatus={onStatus} />
      );
    case 'multi-step-action':
      return <DeviceUIMultiStepAction element={element} disabled={disabled} onStatus={onStatus} />;
    case 'custom':
      return element.render();
    case 'signal-preview':
      if (element.preview) return <SignalPreview model={element.preview} />;
  }
  return <Text>Unknown UI element type: {(element as { type: string }).type}</Text>;
}

const SignalPreview = observer(function SignalPreview({ model }: { model: SignalDataPreviewModel }) {
  return <DataPreview model={model} noDataReason={model.noDataReason()} />;
});

interface DeviceUIHeaderProps {
  element: DeviceUIHeaderElement;
  hasGroupLines: boolean;
}

export const DeviceUIHeader = ({ element: { title, subtitle }, hasGroupLines }: DeviceUIHeaderProps) => (
  <Header $hasLine={hasGroupLines}>
    <Text relativeSize={1} weight="medium">
      {title}
    </Text>
    {subtitle && (
      <Text relativeSize={-1} intent="muted">
        {subtitle}
      </Text>
    )}
  </Header>
);

export const DeviceUIMessage = ({ element }: { element: DeviceUIMessageElement }) => {
  const { label, text, disabled, indentLevel } = element;
  return (
    <ElementRow label={label === undefined ? null : label && `${label}: `} indentLevel={indentLevel} topAlign>
      <Paragraph $isDimmed={disabled}>{text}</Paragraph>
    </ElementRow>
  );
};

export const DeviceUIReadOnly = ({ element }: { element: DeviceUIReadOnlyElement }) => {
  const { label, value, retrieveValueFromHardware, disabled, indentLevel } = element;
  return (
    <ElementRow label={`${label}: `} indentLevel={indentLevel} isDimmed={disabled}>
      <Paragraph $isDimmed={disabled}>{retrieveValueFromHardware?.() ?? value}</Paragraph>
    </ElementRow>
  );
};

const Header = styled.div<{ $hasLine: boolean }>`
  display: flex;
  flex-direction: column;
  gap: 4px;
  margin-bottom: 4px;
  padding-top: ${({ $hasLine }) => ($hasLine ? 8 : 0)}px;
  border-top: ${({ theme, $hasLine }) => $hasLine && `1px solid ${theme.panelBorder}`};
`;

const Paragraph = styled.span<{ $isDimmed?: boolean }>`
  padding: 4px 0;
  line-height: 18px;
  opacity: ${({ $isDimmed }) => ($isDimmed ? kUIDisabledOpacity : 1)};
`;
