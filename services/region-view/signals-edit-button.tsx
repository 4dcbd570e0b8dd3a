/*
 * Draws the button by which the signals of a region are chosen. Whether the region has an
 * `editable` form decides between two results: a disabled button whose title says that this type
 * cannot be edited, or the same button as the trigger of a popover with the signal selector. The
 * selector works on the editable form, not on the read-only region that comes in as a prop.
 */
import { Popover } from 'libs/components/popover/popover';
import { PopoverContent } from 'libs/components/popover/popover-content';
import { PopoverTrigger } from 'libs/components/popover/popover-trigger';
import { type RegionOfSignals, SignalSelector } from 'libs/components/signal-selector';
import { StandardButton } from 'libs/components/standard-buttons';
import { StyledText } from 'libs/components/text/styled-text';
import { localise } from 'libs/localisation/localise';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';

const kIcon = 'vki-selection-list';
const kName = 'select signal dropdown';

/** Opens the choice of the signals that a region covers. */
export const SignalsEditButton = observer(function SignalsEditButton({ region }: { region: ReadonlyRegion }) {
  const { editable } = region;
  if (!editable) {
    const title = localise('subject-control-set.edit.disabled', 'Cannot edit this region type');
    return <StandardButton icon={kIcon} title={title} aria-label={kName} disabled hideDisabledText />;
  }
  return (
    <Popover placement="left" paddingFromContainerEdge={20}>
      <PopoverTrigger asChild>
        <StandardButton
          icon={kIcon}
          title={localise('subject-control-set.edit.enabled', 'Edit...')}
          aria-label={kName}
        />
      </PopoverTrigger>
      <PopoverContent aria-label="Select Signals">
        <Content>
          <StyledText styleName="ModalTitle" overrides={{ rightIndent: 28 }}>
            Select Signals
          </StyledText>
          <SignalSelector region={editable as object as RegionOfSignals} />
        </Content>
      </PopoverContent>
    </Popover>
  );
});

/**
 * Stands below the component that uses it. That works because the component reads it only while
 * rendering, when the module has been evaluated to its end.
 */
const Content = styled.div`
  display: flex;
  flex-direction: column;
  gap: 12px;
  width: 280px;
`;
