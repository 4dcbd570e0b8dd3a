import { ConfirmCancel } from 'libs/components/forms/confirm-cancel';
import { withPopup } from 'libs/components/hoc/with-popup';
import { KeyCombo } from 'libs/components/keycombo';
import { StyledPopupContent } from 'libs/components/popup-content';
import { StyledText } from 'libs/components/text/styled-text';
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { type KeyboardEvent, useEffect, useLayoutEffect, useRef } from 'react';
import { isChartKey } from 'services/chart/pane/chart-keys';
import { getHost } from 'shell/host/current-host';
import { combinationOf, modifier } from 'shell/page/keys/combination';
import type { AnnotationPresetsProjectModel } from './annotation-presets-project-model';
import { convertModifierKeyCodeToArrayString, sameKeys } from './key-combinations';

interface KeypressProps {
  model: AnnotationPresetsProjectModel;
  index: number;
}

const kHeadingId = 'annotation-preset-keys';
/** With them dialogs are used. */
const kKeysOfDialogs = ['Escape', 'Enter', 'Tab', 'Space'];

/** Takes the keys that the user presses for a preset. Those of a menu item and of the chart are refused; presets may share theirs. */
export const AnnotationPresetsKeypressPopup = observer(function AnnotationPresetsKeypressPopup(props: KeypressProps) {
  const { model, index } = props;
  return (
    <KeypressPopup
      {...props}
      show={model.isKeypressPopupEnabled(index)}
      close={{ onClose: () => model.disableKeyPressPopup() }}
      appearFrom="top left"
      headingId={kHeadingId}
      expectedWidth={300}
      expectedHeight={150}
      hasArrow
    />
  );
});

const KeypressContent = observer(function KeypressContent({ model, index }: KeypressProps) {
  const content = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => content.current?.focus(), []); // the keys go where the focus is
  // The whole dialog may go while keys are chosen: they must work again.
  useEffect(() => () => void (model.isKeypressPopupEnabled(index) && model.disableKeyPressPopup()), []);
  const keys = { keyCode: model.getEventCode, modifierKey: model.getEventKeyModifier };
  const isOfMenu =
    model.isShortcutKeyInScannerModal && !model.getShortcutKeyData().some(others => sameKeys(others, keys));
  const isOfChart = isChartKey(keys.keyCode);
  const canSet = Boolean(keys.keyCode) && !isOfMenu && !isOfChart;
  const set = () => {
    model.setPresetKeys(index);
    model.disableKeyPressPopup();
  };
  const press = (event: KeyboardEvent) => {
    // On a button it is the button's.
    if (event.key === 'Enter' && event.target === content.current && canSet) {
      event.preventDefault();
      return set();
    }
    const pressed = combinationOf(event.nativeEvent, getHost().facts.system);
    if (!pressed || pressed.modifiers & modifier.other || kKeysOfDialogs.includes(pressed.key)) return;
    // The shell adds whether they do something already.
    model.updateKeyState({
      eventCode: pressed.key,
      eventKeyModifier: pressed.modifiers,
      isShortcutKey: false,
      isNoModifier: pressed.modifiers === 0,
    });
  };
  return (
    <Content
      tabIndex={-1}
      ref={content}
      onKeyDown={press}
      onClick={event => event.stopPropagation()}
      onDoubleClick={event => event.stopPropagation()}
    >
      <StyledText styleName="PopoverTitle" id={kHeadingId}>
        {localise('annotation-presets-keypress.title', 'Press the keys for this preset')}
      </StyledText>
      <Keys>
        <KeyCombo keyNames={convertModifierKeyCodeToArrayString(keys.modifierKey, keys.keyCode)} size="medium" />
      </Keys>
      {(isOfMenu || isOfChart) && (
        <div role="alert">
          <StyledText styleName="WarningMessage">
            {isOfMenu
              ? localise('annotation-presets-keypress.in-use', 'A menu item has these keys. Press others.')
              : localise('annotation-presets-keypress.of-chart', 'The chart has these keys. Press others.')}
          </StyledText>
        </div>
      )}
      <Buttons>
        <ConfirmCancel
          confirmLabel={localise('annotation-presets-keypress.set', 'Set')}
          disableConfirm={!canSet}
          confirm={set}
          cancel={() => model.disableKeyPressPopup()}
        />
      </Buttons>
    </Content>
  );
});

const KeypressPopup = withPopup()(KeypressContent);

const Content = styled(StyledPopupContent)`
  display: flex;
  flex-direction: column;
  gap: 12px;
  width: 280px;
  padding: 14px;
  outline: none;
`;

const Keys = styled.div`
  display: flex;
  align-items: center;
  justify-content: center;
  min-height: 32px;
`;

const Buttons = styled.div`
  display: flex;
  justify-content: flex-end;
`;
