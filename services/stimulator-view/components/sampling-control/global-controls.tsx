/** For several protocols at once. */
import { Option, Select } from 'libs/components/select';
import { UILabel } from 'libs/components/text/label';
import { Text } from 'libs/components/text/text';
import { useResizeObserver } from 'libs/components/use-resize-observer';
import { makeListText } from 'libs/localisation/list-text';
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import type { StimulatorModel } from '../../stimulator-model';
import type { StimulatorProtocol } from '../../stimulator-protocol';
import { areStageNamesEqual } from '../../util/stimulator-types-and-utilities';
import { Line } from '../layout';
import { StimulationGlobalControls } from '../stimulator-protocol-stimulation-controls';
import { getNameLists } from './stage-names';

/** In pixels: below it labels give way. */
const kStandardWidth = 320;
const kStageLabel = localise('global-controls.stage', 'Stage');

export const ProtocolGlobalControls = observer(function ProtocolGlobalControls({ model }: { model: StimulatorModel }) {
  const [{ width = kStandardWidth }, setElement] = useResizeObserver();
  const { enabledProtocols: protocols, devices } = model;
  if (protocols.length < 2) return null;
  const isNarrow = width < kStandardWidth;
  const hasStages = protocols.filter(({ stages }) => stages.length >= 2).length >= 2;
  return (
    <Column ref={setElement}>
      <Line>
        <Title forceSingleLine>{localise('global-controls.title', 'All enabled protocols')}</Title>
        <StimulationGlobalControls devices={devices} widthConstrained={isNarrow} />
      </Line>
      {hasStages && (
        <Line>
          {!isNarrow && (
            <UILabel htmlFor="global-stage-select" title={kStageLabel}>
              {kStageLabel}
            </UILabel>
          )}
          <GlobalStageSelector model={model} />
        </Line>
      )}
    </Column>
  );
});

/** A choice takes effect at once. It is over when a protocol goes to another stage, so that it can be made again. */
const GlobalStageSelector = observer(function GlobalStageSelector({ model }: { model: StimulatorModel }) {
  const { enabledProtocols } = model;
  const [selectedName, setSelectedName] = useState('');
  const isActive = enabledProtocols.every(({ activeStage }) => areStageNamesEqual(activeStage.name, selectedName));
  const select = (name: string) => {
    setSelectedName(name);
    if (name) void model.uaSelectStageOnEnabledProtocols(name);
  };
  return (
    <GlobalStageNameSelect
      selectedName={isActive ? selectedName : ''}
      setSelectedName={select}
      enabledProtocols={enabledProtocols}
    />
  );
});

interface GlobalStageNameSelectProps {
  selectedName: string;
  setSelectedName(name: string): void;
  enabledProtocols: readonly StimulatorProtocol[];
  className?: string;
}

export const GlobalStageNameSelect = observer(function GlobalStageNameSelect({
  selectedName,
  setSelectedName,
  enabledProtocols,
  className,
}: GlobalStageNameSelectProps) {
  const { namesSharedByAll: shared, namesPartiallySharedWithMissingProtocolList: partial } =
    getNameLists(enabledProtocols);
  const id = 'global-stage-select';
  const isGone = selectedName !== '' && !shared.includes(selectedName);
  useEffect(() => {
    if (isGone) setSelectedName('');
  }, [isGone]);
  if (shared.length === 0) {
    const none = localise('global-controls.no-common-stage', 'No stage in common');
    const title = localise('global-controls.no-common-stage.title', 'The enabled protocols have no stage in common');
    return (
      <Select {...{ id, className, title }} aria-label={kStageLabel} disabled value="">
        <Option value="">{none}</Option>
      </Select>
    );
  }
  return (
    <Select
      {...{ id, className }}
      aria-label={kStageLabel}
      value={isGone ? '' : selectedName}
      onChange={({ target }) => setSelectedName(target.value)}
    >
      <Option value="" hidden>
        {localise('global-controls.prompt', 'Select a stage')}
      </Option>
      {shared.map(name => (
        <Option key={name} value={name}>
          {name}
        </Option>
      ))}
      {partial.map(({ name, missingProtocolNames }) => (
        <Option
          key={name}
          value={name}
          disabled
          title={localise(
            'global-controls.options.disabled.title',
            'Stage is missing from ${0}',
            makeListText(missingProtocolNames.map(protocol => `"${protocol}"`)),
          )}
        >
          {name}
        </Option>
      ))}
    </Select>
  );
});

const Column = styled.div`
  display: flex;
  flex-direction: column;
  gap: 8px;
`;

const Title = styled(Text)`
  flex: 1;
`;
