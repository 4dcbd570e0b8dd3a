/*
 * Lets the user type a name, pick a colour and signal, and mark an annotation in the recording
 * being made, by Enter, F4 or a button. The annotations model holds the pending name, signal and
 * colour, and edits are written to it as they happen. Local state holds the text in the field and
 * the id of the recording shown when the entry was begun. Adding hands that id and the moment of
 * the press to the model, then clears the id, so the next entry binds afresh. Leaving the panel
 * clears it too.
 */
import type { Dataset } from 'libs/chart-dataset/dataset';
import { kAllSignalsText } from 'libs/chart-dataset/signal-set';
import { getAllColorSelectorColors } from 'libs/color/colors';
import { ColorPicker } from 'libs/components/colors/color-picker';
import { Input } from 'libs/components/input';
import { KeyCombo } from 'libs/components/keycombo';
import { pressedAt } from 'libs/components/pressed-at';
import { SelectDropdown } from 'libs/components/select-dropdown';
import { StandardButton } from 'libs/components/standard-buttons';
import { Text } from 'libs/components/text/text';
import { localise } from 'libs/localisation/localise';
import {
  type AnnotationSignalOption,
  getAnnotationSignalDropdownOptions,
} from 'libs/varn-annotations/annotation-signal-options';
import { getProject } from 'libs/varn-project/project-access';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { getActiveRecording } from 'libs/varn-recordings/active-recording';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { type KeyboardEvent, type UIEvent, useEffect, useRef, useState } from 'react';
import { getProjectAnnotationsModel } from 'services/annotation/annotation-interfaces';
import type { AnnotationsProjectModel, NextAnnotation } from 'services/annotation/annotations-project-model';
import { getAnnotationPresetsModel } from 'services/annotation-presets/annotation-presets-interfaces';
import { Line, Panel } from './annotation-panel-layout';

const kAddText = localise('add-annotation-control.add', 'Add');
/** Why nothing can be marked. */
export const kOtherIsMadeText = localise(
  'add-annotation-control.not-shown',
  'the chart must show the recording that is being made',
);
const kAnnotationActionButtonWidth = '64px';

/**
 * Read afresh on each render of the panel. Without an active recording or a dataset the list is
 * empty, so the dropdown has nothing to offer rather than failing.
 */
export function getSignalDropDownList(): AnnotationSignalOption[] {
  const recording = getActiveRecording(getProject());
  const dataset = recording?.dataset as Dataset | undefined;
  return dataset ? getAnnotationSignalDropdownOptions(dataset) : [];
}

export const AddAnnotationsControlPanel = observer(function AddAnnotationsControlPanel() {
  const model = getProjectAnnotationsModel(getProject() as FullProject | undefined);
  return model ? <QuickAdd model={model} /> : null;
});

/**
 * Split from the exported component so that the model is known to exist here: the hooks below read
 * it at once, and hooks can't follow an early return.
 */
const QuickAdd = observer(function QuickAdd({ model }: { model: AnnotationsProjectModel }) {
  const field = useRef<HTMLInputElement>(null);
  // The model's pending name seeds this once, on mount. Later changes come from typing alone, so a
  // name changed in the model by other code would not appear in the field.
  const [name, setName] = useState(model.nextAnnotationName ?? '');
  // Which recording the chart showed at the first key or colour: they mark that one, whatever the chart has turned to before Enter.
  const [begunIn, setBegunIn] = useState<string>();
  // An entry that has been begun keeps the controls enabled even if the model would refuse a new
  // one by now. Otherwise a recording that stops between the first letter and Enter would disable
  // the field under the user's hands.
  const disabled = begunIn === undefined && !model.canAddNextAnnotation();
  const options = getSignalDropDownList();
  const signal = model.nextAnnotationSignal ?? kAllSignalsText;

  // The model takes the three values together, so a change to one is laid over the current other
  // two. Picking colour 3 while the name is "Blink" stores "Blink", the present signal and 3. The
  // spread must stay last, or the old value would win.
  const store = (change: Partial<NextAnnotation>) =>
    model.updateNextAnnotation({
      nextAnnotationName: model.nextAnnotationName ?? '',
      nextAnnotationSignal: signal,
      nextAnnotationColorIndex: model.nextAnnotationColorIndex,
      ...change,
    });
  const backToName = () => field.current?.focus();
  // False both when there is no presets model and when its list is empty.
  const hasPresets = !!getAnnotationPresetsModel(getProject() as FullProject | undefined)?.presetAnnotationsData.length;
  // A name can be typed at once, unless the next key may be that of a preset, or the user is at work elsewhere in the window.
  useEffect(() => {
    // The body is the active element when nothing else has the focus, so a control the user is
    // working in never loses it here. The effect runs again when the controls become enabled, for
    // instance as sampling starts.
    const { activeElement, body } = document;
    if (!disabled && !hasPresets && activeElement === body) field.current?.focus();
  }, [disabled, hasPresets]);
  // The first call fixes the id and later ones keep it: begun in recording A, the entry stays with
  // A though the chart moves on to B.
  const begin = () => setBegunIn(begunIn ?? getActiveRecording(getProject())?.id);
  // The state setter doesn't alter the begunIn of this render, so the id returned is still the one
  // from before the reset. It is undefined when nothing was typed or picked since the last
  // annotation.
  const meant = (event: UIEvent) => {
    setBegunIn(undefined);
    return { pressedAt: pressedAt(event.nativeEvent), recordingId: begunIn };
  };
  const add = (event: UIEvent) => {
    model.addNextAnnotation(meant(event));
    backToName();
    field.current?.select(); // typing replaces the name, and Enter repeats it
  };
  // Enter adds an annotation and F4 a time-limited one. A held key sends repeats, which are
  // swallowed here so that one press marks one moment. F4 with a modifier is left to others,
  // Alt+F4 for example.
  const onKeyDown = (event: KeyboardEvent) => {
    const { key, repeat, altKey, ctrlKey, metaKey, shiftKey } = event;
    if (key === 'Enter') event.stopPropagation(); // the next name can be typed at once
    if (key === 'Enter' && !repeat) add(event);
    if (key !== 'F4' || altKey || ctrlKey || metaKey || shiftKey) return;
    // The menu would do so a little later, when the next name may have been begun.
    event.preventDefault();
    if (repeat) return;
    model.addNextTimeLimitedAnnotation(meant(event));
    field.current?.select();
  };
  const chooseColor = localise('add-annotation-control.choosecolor.title', 'Choose a color');
  return (
    // Who turns to something else leaves the name for whatever is recorded next.
    <Panel
      onBlur={({ currentTarget, relatedTarget }) => currentTarget.contains(relatedTarget) || setBegunIn(undefined)}
    >
      <Line>
        <Text relativeSize={-2} intent="muted">
          {localise('add-annotation-control.render.pressf4', 'Add new annotation')}
        </Text>
        <KeyCombo
          keyNames={['F4']}
          size="small"
          title={localise('quick-annotation-control.render-short-cut-key.text', 'Press F4 to add a quick annotation')}
        />
      </Line>
      <Line>
        <ColorPicker
          colors={getAllColorSelectorColors()}
          selectedIndex={model.nextAnnotationColorIndex}
          disabled={disabled}
          popupTitle={chooseColor}
          hoverText={chooseColor}
          onChange={nextAnnotationColorIndex => {
            begin();
            store({ nextAnnotationColorIndex });
            backToName();
          }}
        />
        <NameField
          ref={field}
          id="quick-annotation-add"
          value={name}
          disabled={disabled}
          placeholder={localise('add-annotation-control.addnext.name', 'Annotation name')}
          aria-label={localise('add-annotation-control.addnext.name', 'Annotation name')}
          onChange={({ target }) => {
            setName(target.value);
            begin();
            store({ nextAnnotationName: target.value });
          }}
          onKeyDown={onKeyDown}
        />
      </Line>
      <Line>
        <SignalSelect
          options={options}
          value={signal}
          disabled={!model.canChooseSignal()}
          ariaLabel={localise('add-annotation-control.signals', 'Signals of the annotation')}
          onChange={({ target }) => {
            // The index refers to the same options array that was rendered. It is -1 when nothing
            // is selected, which gives undefined, and then nothing is stored. Choosing a signal
            // doesn't begin an entry, unlike typing or picking a colour.
            const option = options[target.selectedIndex];
            if (option) store({ nextAnnotationSignal: option.value });
            backToName();
          }}
        />
        <StandardButton
          text={kAddText}
          title={kAddText}
          width={kAnnotationActionButtonWidth}
          disabled={disabled}
          disabledReason={
            model.isAnotherRecorded
              ? kOtherIsMadeText
              : localise('add-annotation-control.disabled', 'no samples are being recorded')
          }
          onClick={add}
        />
      </Line>
    </Panel>
  );
});

const NameField = styled(Input)`
  flex: 1;
  min-width: 0;
`;

const SignalSelect = styled(SelectDropdown)`
  flex: 1;
  min-width: 0;
`;
