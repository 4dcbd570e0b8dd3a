import { getAllColorSelectorColors, getColorSelectorColorFromIndex } from 'libs/color/colors';
import { rgbToCss } from 'libs/color/utility';
import { ColorPicker } from 'libs/components/colors/color-picker';
import { FocusInput } from 'libs/components/focus-input';
import { Glyph } from 'libs/components/glyph';
import { KeyCombo } from 'libs/components/keycombo';
import { ListButton } from 'libs/components/list/components/list-button';
import { getListGenericCellStyle } from 'libs/components/list/components/list-metrics';
import { ListButtonCell, ListCell, ListRow } from 'libs/components/list/components/list-row';
import { SelectDropdown } from 'libs/components/select-dropdown';
import { ReadOnlyTagsList, Tags } from 'libs/components/tags/tags';
import { Text } from 'libs/components/text/text';
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import type { AnnotationPreset } from './annotation-preset';
import { AnnotationPresetsKeypressPopup } from './annotation-presets-keypress-popup';
import type { AnnotationPresetsProjectModel } from './annotation-presets-project-model';
import { convertModifierKeyCodeToArrayString } from './key-combinations';

/** Shares of the row: colour, name, signals, tags, keys. */
export const kColumnWidths = [0.3, 1.4, 1, 1, 1.2];
export const kButtonCellsWidth = 64;

/** Of the text in a field, which takes the place of the row's texts while a preset is edited. */
export const kFieldTextInset = 9;
const kColorIconSize = 21;
const kButtonIconSize = 20;

interface EntryProps {
  preset: AnnotationPreset;
  index: number;
  model: AnnotationPresetsProjectModel;
}

interface CellProps {
  column: number;
  title?: string;
  children: ReactNode;
}

const Cell = ({ column, title, children }: CellProps) => (
  <ListCell
    cellStyle={getListGenericCellStyle({ flex: `${kColumnWidths[column]}` })}
    onlyShowButtonsOnHover={false}
    title={title}
  >
    {children}
  </ListCell>
);

/** A row of the dialog: to be read, or, for one at a time, to be edited. */
export const AnnotationPresetsEntryRow = observer(function AnnotationPresetsEntryRow(props: EntryProps) {
  const { preset, index, model } = props;
  const isEdited = model.isEditable(index);
  return (
    <ListRow
      data-preset
      rowHeight="normal"
      useFlexibleHeight
      onlyShowButtonsOnHover
      isSelected={isEdited}
      aria-label={preset.annotationName}
      title={
        isEdited
          ? localise('annotation-preset-table-entry.listrow.active.text', 'Active preset annotation entry')
          : localise('annotation-preset-table-entry.listrow.inactive.text', 'Double click to edit preset entry')
      }
      onClick={() => !isEdited && model.unselectAllRows()}
      onDoubleClick={() => !isEdited && model.changeActiveRow(index)}
    >
      {isEdited ? <EditedCells {...props} /> : <Cells {...props} />}
      <ListButtonCell
        content={
          <ListButton
            icon="vki-trash"
            intent="destructive"
            fontSizeInPixels={kButtonIconSize}
            title={localise('annotation-preset-table-entry.delete', 'Delete preset')}
            onClick={() => model.deleteEntry(index)}
          />
        }
      />
      <ListButtonCell
        content={
          <ListButton
            icon="vki-edit"
            fontSizeInPixels={kButtonIconSize}
            title={localise('annotation-preset-table-entry.edit', 'Edit preset')}
            onClick={() => model.changeActiveRow(index)}
          />
        }
      />
    </ListRow>
  );
});

const Dim = ({ children, leftIndent }: { children: string; leftIndent?: number }) => (
  <Text relativeSize={-2} intent="dim" leftIndent={leftIndent}>
    {children}
  </Text>
);

const keyNames = ({ presetKey }: AnnotationPreset): string[] =>
  convertModifierKeyCodeToArrayString(presetKey.modifierKey, presetKey.keyCode);

const Cells = observer(function Cells({ preset, model }: EntryProps) {
  const { annotationName, color, signalName, tags } = preset;
  const keys = keyNames(preset);
  const noTags = localise('annotation-preset-table-entry.tagsrow.inactive.text', 'No tags defined');
  return (
    <>
      <Cell column={0} title={localise('annotation-color-picker.edit', 'Annotation color')}>
        <Glyph
          iconId="vki-tarvix-app-icon-6"
          style={{ fontSize: kColorIconSize, color: rgbToCss(getColorSelectorColorFromIndex(color)) }}
        />
      </Cell>
      <Cell column={1} title={localise('annotation-preset-table-entry.rendertext.text', 'Preset annotation name')}>
        <Text forceSingleLine maxElementWidth={200} leftIndent={kFieldTextInset}>
          {annotationName}
        </Text>
      </Cell>
      <Cell
        column={2}
        title={localise(
          'annotation-preset-table-entry.signal-drop-down-box.inactive',
          'Signal that preset annotation is associated with',
        )}
      >
        <WideSelect disabled options={preset.getSignalDropdownOptions(model.project)} value={signalName} />
      </Cell>
      <Cell column={3} title={tags.length > 0 ? undefined : noTags}>
        {tags.length > 0 ? <ReadOnlyTagsList tags={tags} /> : <Dim leftIndent={kFieldTextInset}>{noTags}</Dim>}
      </Cell>
      <Cell
        column={4}
        title={
          keys.length > 0
            ? localise(
                'annotation-preset-table-entry.render-short-cut-key.text',
                'Key combination that creates preset annotation',
              )
            : localise('annotation-preset-table-entry.render-short-cut-key.no-key.title', 'No key shortcut defined')
        }
      >
        {keys.length > 0 ? (
          <KeyCombo keyNames={keys} size="small" />
        ) : (
          <Dim leftIndent={kFieldTextInset}>
            {localise('annotation-preset-table-entry.render-short-cut-key.no-key.text', 'No key shortcut defined')}
          </Dim>
        )}
      </Cell>
    </>
  );
});

const EditedCells = observer(function EditedCells({ preset, index, model }: EntryProps) {
  const { annotationName, color, signalName, tags } = preset;
  const options = preset.getSignalDropdownOptions(model.project);
  const addTags = localise('annotation-preset-table-entry.tagsrow.placeholder', 'Add tags to preset');
  return (
    <>
      <Cell column={0}>
        <ColorPicker
          colors={getAllColorSelectorColors()}
          selectedIndex={color}
          hoverText={localise('annotation-color-picker.edit-color', 'Edit annotation color')}
          popupTitle={localise('annotation-color-picker.color', 'Preset annotation color')}
          onChange={chosen => model.changeRowIconColor(index, chosen)}
        />
      </Cell>
      <Cell column={1}>
        <FocusInput
          autoFocus
          onFocus={event => event.target.select()}
          initialValue={annotationName}
          ariaLabel={localise('annotation-preset-table-entry.name.input.aria', 'annotation name input')}
          title={localise('annotation-preset-table-entry.rendereditbox.input.title', 'Edit preset annotation name')}
          placeholder={localise('annotation-preset-table-entry.rendereditbox.input', 'Add preset annotation name')}
          onValueCommitted={name => {
            // Also when the row goes away with the preset.
            if (model.presetAnnotationsData[index] === preset) model.updateAnnotationName(name, index);
          }}
        />
      </Cell>
      <Cell column={2}>
        <WideSelect
          options={options}
          value={signalName}
          ariaLabel={localise(
            'annotation-preset-table-entry.signal-drop-down-box.active',
            'Choose a signal for the preset',
          )}
          title={localise(
            'annotation-preset-table-entry.signal-drop-down-box.active',
            'Choose a signal for the preset',
          )}
          onChange={({ target }) => {
            const option = options[target.selectedIndex];
            if (option) model.updateSignalName(option.value, index);
          }}
        />
      </Cell>
      <Cell column={3}>
        <Tags
          tags={tags}
          allowNew
          createTags
          placeholder={addTags}
          title={addTags}
          onAdd={tag => model.presetAnnotationsData[index] === preset && model.addNewTag(tag, index)}
          onDelete={place => model.deleteTag(place, index)}
        />
      </Cell>
      <Cell column={4}>
        <EditedKeys preset={preset} index={index} model={model} />
      </Cell>
    </>
  );
});

const EditedKeys = observer(function EditedKeys({ preset, index, model }: EntryProps) {
  const shortcutKey = keyNames(preset).join('+');
  return (
    <>
      <KeysBox
        type="button"
        title={localise(
          'annotation-preset-table-entry.render-short-cut-key.edit',
          'Click on input box to edit key combination',
        )}
        onClick={() => model.enableKeyPressPopup(index)}
      >
        {shortcutKey ? (
          <Text intent="bright">{shortcutKey}</Text>
        ) : (
          <Dim>{localise('annotation-preset-table-entry.render-short-cut-key.create', 'Click to create shortcut')}</Dim>
        )}
        <AnnotationPresetsKeypressPopup model={model} index={index} />
      </KeysBox>
      {shortcutKey && (
        <ListButton
          icon="vki-cross-circle"
          title={localise(
            'annotation-preset-table-entry.render-short-cut-key-button.clear',
            'Click to clear key combination shortcut',
          )}
          onClick={() => model.clearPresetKeyCombo(index)}
        />
      )}
    </>
  );
});

const WideSelect = styled(SelectDropdown)`
  width: 100%;
  min-width: 0;

  &:disabled {
    pointer-events: none; /* it would keep the mouse from its row */
  }
`;

const KeysBox = styled.button`
  display: flex;
  flex: 1;
  align-items: center;
  justify-content: center;
  box-sizing: border-box;
  min-width: 0;
  height: 24px;
  padding: 0 6px;
  border: 1px solid ${({ theme }) => theme.backgroundColor(9)};
  border-radius: 3px;
  background: ${({ theme }) => theme.backgroundColor(0)};
  cursor: pointer;

  &:focus-visible {
    ${({ theme }) => theme.focusCSSStyle('button')}
  }
`;
