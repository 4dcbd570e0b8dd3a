/** The choice of widgets in the sampling control window. */
import { LabelledCheckbox } from 'libs/components/forms/checkbox';
import { withPopup } from 'libs/components/hoc/with-popup';
import { InlineICONButton } from 'libs/components/inline-icon-button';
import { PopupContent } from 'libs/components/popup-content';
import { StandardButton } from 'libs/components/standard-buttons';
import { Text } from 'libs/components/text/text';
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import type { SamplingControlPanelModel } from './sampling-control-panel';

/**
 * Names the icon button for both its tooltip and its accessible label, as the button has no text
 * of its own.
 */
const kTitle = localise('sampling-control.settings.title', 'Show or hide widgets');

/**
 * Shared by the settings button and the empty state. Whether the settings are open is kept by the
 * panel that renders them both, and they report changes through this callback.
 */
interface OpensSettings {
  setIsOpen(isOpen: boolean): void;
}

interface SettingsButtonProps extends OpensSettings {
  model: SamplingControlPanelModel;
  isOpen: boolean;
}

/**
 * The gear button flips the open state, and the popup can only close it. The checkboxes keep no
 * state: a box is ticked when the model doesn't list the name as hidden, and a change asks the
 * model to toggle that name. The observer then redraws it. Hidden widgets stay in the list, or
 * they couldn't be brought back.
 */
export const SamplingControlSettingsButton = observer(function SamplingControlSettingsButton({
  model,
  isOpen,
  setIsOpen,
}: SettingsButtonProps) {
  return (
    <Anchor>
      <InlineICONButton
        icon="vki-gears"
        size="small"
        title={kTitle}
        aria-label={kTitle}
        aria-expanded={isOpen}
        isToggledOn={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      />
      <WidgetsPopup
        show={isOpen}
        popupId="sampling control settings"
        appearFrom="top right"
        expectedWidth={200}
        expectedHeight={80}
        close={{ onClose: () => setIsOpen(false) }}
      >
        {model.widgets.map(({ name }) => (
          <LabelledCheckbox
            key={name}
            name={name}
            checked={!model.hiddenWidgets.has(name)}
            onChange={() => model.toggleWidgetVisibility(name)}
          />
        ))}
      </WidgetsPopup>
    </Anchor>
  );
});

/** Stands in place of the widgets when all are hidden. */
export const NoWidgets = ({ setIsOpen }: OpensSettings) => (
  <Empty>
    <Text intent="muted">{localise('sampling-control.no-widgets', 'All widgets are hidden.')}</Text>
    <StandardButton
      text={localise('sampling-control.choose-widgets', 'Choose widgets...')}
      onClick={() => setIsOpen(true)}
    />
  </Empty>
);

/**
 * Made once at module level. Wrapping inside the render function would yield a new component type
 * each time, and React would then remount the popup.
 */
const WidgetsPopup = withPopup()(({ children }: { children?: ReactNode }) => <List>{children}</List>);

/**
 * The relative position makes this the reference for absolutely positioned content inside it, and
 * the inline box stays as small as the button.
 */
const Anchor = styled.div`
  position: relative;
  display: inline-flex;
`;

const List = styled(PopupContent)`
  display: flex;
  flex-direction: column;
  gap: 8px;
  padding: 12px;
`;

/**
 * Grows to fill the free height of the widgets area, so the message and its button sit in the
 * middle.
 */
const Empty = styled.div`
  display: flex;
  flex: 1;
  flex-direction: column;
  align-items: center;
  justify-content: center;
  gap: 12px;
`;
