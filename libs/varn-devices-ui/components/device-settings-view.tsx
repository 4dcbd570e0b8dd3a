/*
 * Lays out the elements that a settings view describes and decides for each whether it is shown
 * and whether it can be used. Changes of a setting go to the view if it is editable. Reports of
 * running actions come back here, because one action may disable, redraw or refresh the whole
 * panel. An error thrown while the grid is drawn is caught around it and shown in its place.
 */
import type { SettingRecord } from 'engine/devices/settings-tree';
import { ErrorBoundary } from 'libs/components/error-boundary';
import type { DeviceSettingsDescriptor } from 'libs/device-manager/device-manager-interfaces';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useReducer, useState } from 'react';
import { type ActionStatus, type DeviceUIElementDescription, isDeviceUISignalPreview } from '../device-ui-elements';
import { isEditableDeviceSettingsView, type ReadonlyView } from '../settings-views';
import { DeviceUIElement } from './device-ui-element';
import { PluginImplError } from './plugin-impl-error';

interface DeviceSettingsViewProps {
  model: ReadonlyView;
  descriptor: DeviceSettingsDescriptor;
  /** The controls show what the hardware has: descriptions are no observable objects, and are drawn again then. */
  ready: boolean;
  /** The panel says why nothing can be changed now. That holds for buttons, too, which a view that is only read leaves open. */
  isHeld: boolean;
}

/** The elements of a settings panel, one below the other, and the living signal beside them. */
export const DeviceSettingsView = (props: DeviceSettingsViewProps) => (
  <ErrorBoundary
    errorComponent={({ message }) => (
      <PluginImplError errorMessage={message} functionName="getRateRangeUI" pluginName="Unknown" />
    )}
  >
    <SettingsGrid {...props} />
  </ErrorBoundary>
);

const SettingsGrid = observer(function SettingsGrid(props: DeviceSettingsViewProps) {
  const { model, descriptor, ready, isHeld } = props;
  const [allDisabled, setAllDisabled] = useState(false);
  // The count itself is never read. Raising it forces a render, which evaluates the plain
  // descriptions anew.
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const editable = isEditableDeviceSettingsView(model) ? model : undefined;
  const settings = model.settingsHolder.access(descriptor).unwrapOrUndefined()?.sys;
  // While the settings cannot be accessed, `show` is not asked and the element stays visible.
  const isShown = ({ show }: DeviceUIElementDescription) => !show || !settings || show(settings);
  // Holds back just the one setting whose change is still in progress; the others stay usable.
  const isChanging = (element: DeviceUIElementDescription) =>
    element.type === 'setting' && element.setting.settingName === editable?.inProgressSettingChangeName;

  // A failure always gives the controls back. With "default" the disabled state stays as it was:
  // after "disable all", a "default" report redraws but enables nothing. A report with another
  // option, such as "refresh all", lifts it.
  const onStatus = (status: ActionStatus) => {
    if (status.type === 'failed') setAllDisabled(false);
    else if (status.type !== 'not started') {
      // Needed because "default" changes no other state here, so nothing else in this branch would
      // cause a render.
      if (status.options === 'default') redraw();
      else setAllDisabled(status.options === 'disable all');
      if (status.options === 'refresh all') editable?.refreshView();
    }
  };
  const { elements } = model.area;
  const hasPreview = elements.some(isDeviceUISignalPreview);
  // Until the hardware has told its values, nobody would hear of a change.
  const isGettingReady = !ready && !model.readOnly;
  // The key is the index in the full list, not in the filtered ones below. An element thus keeps
  // its component, and the state in it, when a neighbour is hidden or shown.
  const draw = (element: DeviceUIElementDescription) =>
    isShown(element) && (
      <DeviceUIElement
        key={elements.indexOf(element)}
        element={element}
        settingsArea={model}
        disabled={allDisabled || isHeld || isGettingReady || isChanging(element)}
        hasPreview={hasPreview}
        onChange={(setting: SettingRecord, value, display) => editable?.onDidSettingChange(setting, value, display)}
        onStatus={onStatus}
      />
    );
  return (
    <Grid aria-busy={isGettingReady}>
      <Settings>{elements.filter(element => !isDeviceUISignalPreview(element)).map(draw)}</Settings>
      {hasPreview && <Previews>{elements.filter(isDeviceUISignalPreview).map(draw)}</Previews>}
    </Grid>
  );
});

/**
 * Without the zero minimum height a flex item does not shrink below its content.
 */
const Grid = styled.div`
  display: flex;
  flex: 1;
  gap: 12px;
  min-height: 0;
`;

const Settings = styled.div`
  display: flex;
  flex: 1 1 0;
  flex-direction: column;
  gap: 4px;
  min-width: 320px;
`;

const Previews = styled.div`
  display: flex;
  flex: 1 1 0;
  flex-direction: column;
  min-width: 200px;
  min-height: 220px;
  overflow: hidden;
  border: 1px solid ${({ theme }) => theme.panelBorder};
  border-radius: 4px;
`;
