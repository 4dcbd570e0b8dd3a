/*
 * Draws the list of calculations for the selected signal, with a choice of decimal places beside
 * ticked ones and a button to the detection settings in the group of cyclic measurements. The
 * model owns the ticks, the folding and the scroll position; the list reads them and passes clicks
 * back. `DecimalPlaces` finds its descriptor in the model by class name and sets the number of
 * places on it directly. Nothing is drawn without a project and a selected signal.
 */
import { List } from 'libs/components/list/components/list';
import { SelectDropdown } from 'libs/components/select-dropdown';
import { localise } from 'libs/localisation/localise';
import { nonDecimalCalculations } from 'libs/range-calc/data-calculations-store';
import { HelpContent, hoverHelp } from 'libs/varn-help/index';
import { getProject } from 'libs/varn-project/project-access';
import { ShowSubPropertiesButton } from 'libs/varn-properties/components/show-sub-properties-button';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useLayoutEffect, useRef } from 'react';
import { CopySelectionButton } from '../copy-selection-button';
import { kCyclicMeasurementsClass } from '../table/table-definitions';
import { kTableChannelProperties, TablePanelIds } from '../table-view-interfaces';
import { Buttons, Heading, Panel } from './panel-parts';
import type { TableChannelPropertiesImpl } from './table-channel-properties-model';

/** Each stands for as many decimal places as its place says. The square of some microvolts needs most of them. */
const kDecimalPlaces = Array.from({ length: 13 }, (_, places) => ({ id: String(places), value: String(places) }));

/**
 * Built once when the module loads, so its texts are localised at that moment and not on each
 * render.
 */
const decimalPlacesHelp = (
  <HelpContent
    title={localise('table-channel-properties.decimal-places.help.title', 'Decimal places')}
    content={[
      {
        icon: 'click',
        content: localise(
          'table-channel-properties.decimal-places.help.click',
          'Click to choose how many digits follow the decimal point.',
        ),
      },
    ]}
  />
);

interface ModelProps {
  model: TableChannelPropertiesImpl;
}

export const TableChannelProperties = observer(function TableChannelProperties({ model }: ModelProps) {
  const { activeChannel, listModel, metadata, anyCyclicMeasurementSelected, container } = model;
  const list = useRef<HTMLDivElement>(null);
  // Has no dependency list and so runs after every render, before the browser paints: the list is
  // back at its stored offset without a visible jump. The ref is null while the panel draws
  // nothing.
  useLayoutEffect(() => {
    if (list.current) list.current.scrollTop = model.scrollPosition;
  });
  // The early return has to stay below the hooks, because React needs the same hooks in the same
  // order on every render.
  const project = getProject();
  if (!project || !activeChannel) return null;
  // The settings button needs four things at once: the group of cyclic measurements, a settings
  // model with settings, a ticked calculation in that group and a container to navigate in.
  return (
    <Panel aria-label={kTableChannelProperties}>
      <Heading>{localise('table-channel-properties.header', 'Show calculation:')}</Heading>
      <List
        model={listModel}
        innerRef={list}
        onScroll={scrollTop => {
          // A plain field and not an observable one, so scrolling doesn't render the panel again.
          model.scrollPosition = scrollTop;
        }}
        renderGroupChildren={({ name }) =>
          name === kCyclicMeasurementsClass &&
          metadata?.settings &&
          anyCyclicMeasurementSelected &&
          container && (
            <ShowSubPropertiesButton
              container={container}
              metadata={metadata}
              viewModelId={TablePanelIds.cyclicMeasurementsSettings}
              visible
              hoverText={localise('table-channel-properties.edit-settings', 'Edit detection settings')}
              ariaLabel={localise('table-channel-properties.edit-settings', 'Edit detection settings')}
            />
          )
        }
        renderItemChildren={({ id, selected }) => selected && <DecimalPlaces model={model} className={id} />}
      />
      <Buttons>
        <CopySelectionButton
          project={project}
          copyTarget={localise('table-channel-properties.copy.text', 'calculations')}
        />
      </Buttons>
    </Panel>
  );
});

/**
 * The place of the descriptor in `calcDescriptor` is also used to read its unit from
 * `getColumnUnits`, so both lists have to be in the same order.
 */
const DecimalPlaces = observer(function DecimalPlaces({ model, className }: ModelProps & { className: string }) {
  const { activeChannel: channel, calcDescriptor = [], table } = model;
  // Gives -1 when the calculation is no longer among the descriptors; reading at -1 yields
  // undefined, which the check below turns into drawing nothing.
  const index = calcDescriptor.findIndex(other => other.className === className);
  const descriptor = calcDescriptor[index];
  if (!channel || !descriptor || nonDecimalCalculations.has(className)) return null;
  // What is read from the data, as texts are, has no unit.
  if (table.structure.getColumnUnits(channel.regionType, channel)[index] === '') return null;
  const { title, regionType, unit } = channel;
  // The index of the chosen option is itself the number of places: picking the fourth option,
  // index 3, sets 3. An option put in front of "0" would shift every choice by one.
  return (
    <Places {...hoverHelp(decimalPlacesHelp)}>
      <SelectDropdown
        compactMode
        options={kDecimalPlaces}
        value={String(descriptor.decimalPlaces)}
        title={localise('table-channel-properties.decimal-places.title', 'Select decimal places')}
        ariaLabel={localise(
          'table-channel-properties.decimal-places',
          'Decimal places of ${0}',
          descriptor.displayName,
        )}
        onChange={({ target }) =>
          descriptor.uaSetDecimalPlaces(title, regionType, unit, descriptor.displayName, target.selectedIndex)
        }
      />
      {localise('table-channel-properties.decimal-places.label', 'd.p.')}
    </Places>
  );
});

/**
 * `flex: none` keeps the dropdown and its label at their own width in a narrow flex row, where
 * they would otherwise shrink.
 */
const Places = styled.span`
  display: flex;
  flex: none;
  align-items: center;
  gap: 4px;
  padding-right: 8px;
  color: ${({ theme }) => theme.textColor(1)};
  font-size: 11px;
`;
