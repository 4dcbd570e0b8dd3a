/*
 * Lists the project's preset annotations as buttons that each mark a moment with a ready-made
 * name, colour, tags and signal. A click adds nothing by itself: it sends the project an event
 * that carries the preset, its key combination and the time of the press, and whoever handles that
 * event does the rest. The buttons are disabled while the model reports that another recording is
 * being made than the one the chart shows.
 */
import { getColorSelectorColorFromIndex } from 'libs/color/colors';
import { rgbToCss } from 'libs/color/utility';
import { getButtonTitleWithDisabledReason } from 'libs/components/base-button';
import { KeyCombo } from 'libs/components/keycombo';
import { pressedAt } from 'libs/components/pressed-at';
import { Text } from 'libs/components/text/text';
import { localise } from 'libs/localisation/localise';
import { getProject } from 'libs/varn-project/project-access';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { UIEvent } from 'react';
import { getProjectAnnotationsModel } from 'services/annotation/annotation-interfaces';
import { getAnnotationPresetsModel } from 'services/annotation-presets/annotation-presets-interfaces';
import { convertModifierKeyCodeToArrayString, type KeyCombination } from 'services/annotation-presets/key-combinations';
import { kOtherIsMadeText } from './add-annotations-control-panel';

/**
 * Shown for an empty list, not for a missing one: without a presets model the panel has neither
 * this hint nor buttons.
 */
const noPresetsMessage = localise(
  'preset-annotation-control-panel.none',
  'There are no presets. Choose Setup > Preset Annotations to make some.',
);

/**
 * Reads the presets and the disabled state once and hands them to the buttons. Tags are reduced to
 * their names on the way, because the button and the event it sends work with plain strings.
 */
export const PresetAnnotationControlPanel = observer(function PresetAnnotationControlPanel() {
  const project = getProject() as FullProject | undefined;
  const presets = getAnnotationPresetsModel(project)?.presetAnnotationsData;
  // Without an annotations model the buttons stay enabled. Unlike the controls for a typed name,
  // this doesn't ask whether an annotation can be added now, just whether the recording is the
  // wrong one.
  const disabled = getProjectAnnotationsModel(project)?.isAnotherRecorded ?? false;
  return (
    <Panel>
      <Text relativeSize={-2} intent="muted">
        {localise('preset-annotation-control-panel.render.text', 'Preset annotations')}
      </Text>
      {presets?.length === 0 && (
        <Text relativeSize={-1} intent="dim">
          {noPresetsMessage}
        </Text>
      )}
      {presets?.map(({ color, annotationName, presetKey, tags, signalName }, index) => (
        <PresetAnnotationButton
          // biome-ignore lint/suspicious/noArrayIndexKey: a preset is known by its place
          key={index}
          color={color}
          annotationName={annotationName}
          presetKey={presetKey}
          tags={tags.map(({ name }) => name)}
          signalName={signalName}
          disabled={disabled}
        />
      ))}
    </Panel>
  );
});

/**
 * The fields besides the key and the disabled flag travel unchanged in the event, so renaming one
 * here also changes what the receiver of the event gets.
 */
interface PresetAnnotationButtonProps {
  color: number;
  annotationName: string;
  presetKey: KeyCombination;
  tags: readonly string[];
  signalName: string;
  /** While another recording is made than the chart shows. */
  disabled?: boolean;
}

/**
 * The key and the disabled flag are taken out of the props, and the rest forms the preset. A prop
 * added later therefore ends up in the event data unless it is taken out here too.
 */
export const PresetAnnotationButton = observer(function PresetAnnotationButton({
  presetKey,
  disabled,
  ...preset
}: PresetAnnotationButtonProps) {
  // May be empty, for a preset without a key, and then no key hint is drawn.
  const keys = convertModifierKeyCodeToArrayString(presetKey.modifierKey, presetKey.keyCode);
  const title = localise('sampling-control.preset-annotation.title', 'Click to create annotation');
  const add = ({ nativeEvent }: UIEvent) => {
    // The key combination is spread, so its modifierKey and keyCode lie beside the name and colour
    // rather than under presetKey. The time comes from the native event, to mark the moment of the
    // press and not that of its handling.
    const data = { ...preset, ...presetKey, pressedAt: pressedAt(nativeEvent) };
    (getProject() as FullProject | undefined)?.onEvent({ type: 'ShortcutKeyEventButtonAction', data });
  };
  return (
    <Preset
      type="button"
      title={getButtonTitleWithDisabledReason({ title, disabled, disabledReason: kOtherIsMadeText })}
      disabled={disabled}
      style={{ background: rgbToCss(getColorSelectorColorFromIndex(preset.color), 0.1) }}
      onClick={add}
    >
      <Name
        title={
          disabled
            ? undefined // The button says why.
            : localise('annotation-preset-table-entry.rendertext.text', 'Preset annotation name')
        }
        forceSingleLine
      >
        {preset.annotationName}
      </Name>
      {keys.length > 0 && (
        <KeyCombo
          keyNames={keys}
          size="small"
          title={localise(
            'sampling-control.render-short-cut-key.text',
            'Key combination that creates preset annotation',
          )}
        />
      )}
    </Preset>
  );
});

const Panel = styled.div`
  display: flex;
  flex-direction: column;
  gap: 6px;
  margin-top: 10px;
`;

/**
 * The hover border applies to enabled buttons only, so a disabled one gives no sign that it could
 * be clicked. It doesn't shrink (flex: none), which keeps a long list at full row height.
 */
const Preset = styled.button`
  display: flex;
  flex: none;
  align-items: center;
  gap: 8px;
  min-height: 30px;
  padding: 3px 8px;
  border: 1px solid ${({ theme }) => theme.uiColor(2)};
  border-radius: 4px;
  color: inherit;
  cursor: pointer;

  &:hover:enabled {
    border-color: ${({ theme }) => theme.uiColor(4)};
  }
  &:disabled {
    opacity: 0.5;
    cursor: default;
  }
  &:focus-visible {
    ${({ theme }) => theme.focusCSSStyle('button')}
  }
`;

const Name = styled(Text)`
  flex: 1;
  min-width: 0;
`;
