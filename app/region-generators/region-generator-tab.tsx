/** The editor of one generator. What it shows is applied as a whole, in one step that can be undone. */
import { FocusInput } from 'libs/components/focus-input';
import { Row, RowLabel, Rows, RowValue } from 'libs/components/forms/form-rows';
import { Separator } from 'libs/components/forms/separator';
import { StandardButton } from 'libs/components/standard-buttons';
import { unlessRefused } from 'libs/components/unless-refused';
import { all } from 'libs/factory';
import { kCommonTxtColor, kCommonTxtName } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { getProject } from 'libs/varn-project/project-access';
import { createRegionType, RegionTypePicker, TypeColorPicker, TypeName } from 'libs/varn-regions/region-type-utilities';
import { getRegionTypes } from 'libs/varn-regions/region-types-access';
import { kNewType, kNoType } from 'libs/varn-regions/regions-interfaces';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useContext, useState } from 'react';
import { Picker } from './picker';
import { RegionGeneratorRecordingSelector } from './recording-selector';
import { defaultGenerator, findKind, IRegionGenerator, type RegionGenerator } from './region-generator';
import { RegionGeneratorList } from './region-generator-list';
import { kRegionType } from './region-generator-texts';
import { RegionGeneratorSignalSelector } from './signal-selector';
import { TabAreaContext } from './tab-area-context';

/**
 * The changes are merged over the current generator, so a field passes only what it alters. A key
 * given as undefined still counts and clears that setting.
 */
interface FieldsProps {
  generator: RegionGenerator;
  change: (changes: Partial<RegionGenerator>) => void;
}

/**
 * Draws from the list's edit in progress and writes each change back to it through setPartial, so
 * the form itself holds no copy of the generator. Nothing reaches the list of generators until one
 * of the buttons is pressed.
 */
export const RegionGeneratorTab = observer(function RegionGeneratorTab() {
  const tabArea = useContext(TabAreaContext);
  const list = RegionGeneratorList.instance;
  if (!list || !tabArea) return null;
  // Undefined for a new generator, which makes EditorButtons offer Create instead of Delete and
  // Apply.
  const { partialIndex: index } = list;
  // A new generator has no partial until its first change, so the default is shown, with a name
  // not yet taken. That first change is merged over this default and stored.
  const generator = list.partial ?? defaultGenerator(list.generators);
  // Undefined when no kind has the stored key; the form then leaves out the settings of the kind,
  // and the picker shows the bare key.
  const kind = findKind(generator.generatorType);
  // Fields hand over what was typed one after the other: each must see the change of the one before.
  const change: FieldsProps['change'] = changes => list.setPartial({ ...(list.partial ?? generator), ...changes });
  return (
    <Form>
      <Row>
        <RowLabel as="span">{kCommonTxtName}</RowLabel>
        <RowValue>
          <FocusInput
            initialValue={generator.name}
            ariaLabel={localise('region-generator.name', 'Generator name')}
            onValueCommitted={text => text.trim() && change({ name: text.trim() })}
          />
        </RowValue>
      </Row>
      <TypeRows generator={generator} change={change} />
      <RegionGeneratorRecordingSelector
        selected={generator.recordings}
        selectionMode="multiple"
        onSelected={recordings => change({ recordings })}
      />
      <RegionGeneratorSignalSelector
        generator={generator}
        onChange={signals =>
          change({ signals: signals && [...new Set(signals.map(({ displayName }) => displayName))] })
        }
      />
      <Separator customMargin="4px 0" />
      <Row>
        <RowLabel as="span">{localise('region-generator.kind', 'Regions')}</RowLabel>
        <RowValue>
          <Picker
            options={all(IRegionGenerator).map(({ key }) => key)}
            selected={generator.generatorType}
            describe={key => findKind(key)?.title ?? key}
            title={localise('region-generator.kind.title', 'Where regions are made')}
            onSelected={key => change({ generatorType: key, generatorData: { ...findKind(key)?.default } })}
          />
        </RowValue>
      </Row>
      {kind?.ui(generator.generatorData, data => change({ generatorData: { ...data } }))}
      <EditorButtons generator={generator} index={index} close={() => tabArea.tabs.selectTab(0)} />
    </Form>
  );
});

const TypeRows = observer(function TypeRows({ generator: { type }, change }: FieldsProps) {
  // True while the user types the name of a new type. It stays out of the generator, whose type
  // changes only once the new one has been created.
  const [isNaming, setIsNaming] = useState(false);
  const types = getRegionTypes(getProject());
  if (!types) return null;
  // Also undefined when the id finds no type. The picker then shows no type, while the generator
  // keeps its id until another choice is made.
  const selected = type === undefined ? undefined : types.get(type);
  return (
    <>
      <Row>
        <RowLabel as="span">{kRegionType}</RowLabel>
        <RowValue>
          <RegionTypePicker
            selected={
              isNaming
                ? { id: kNewType, type: kNewType }
                : { id: selected?.id ?? kNoType, type: selected?.type ?? kNoType }
            }
            types={types.types}
            autoFocus={false}
            onSelected={typeId => {
              // Choosing the entry for a new type only opens the naming and leaves the generator
              // alone. The entry for no type is stored as undefined, since the schema knows a
              // missing type but not that marker.
              if (typeId === kNewType) setIsNaming(true);
              else change({ type: typeId === kNoType ? undefined : typeId });
            }}
            onCommitted={name => {
              // When no id comes back, the generator keeps the type that it had; the naming ends
              // either way.
              const typeId = createRegionType(name, types);
              if (typeId) change({ type: typeId });
              setIsNaming(false);
            }}
            onBlur={() => setIsNaming(false)}
          />
        </RowValue>
      </Row>
      {selected && !isNaming && <RegionGeneratorTypeProperties model={{ regionType: selected.id }} />}
    </>
  );
});

/** Edits the type itself, and so all regions of the type. */
export const RegionGeneratorTypeProperties = observer(function RegionGeneratorTypeProperties({
  model,
}: {
  model: { readonly regionType: string } | undefined;
}) {
  // Looked up by id at every drawing, so a missing model or a type that is no longer found draws
  // nothing.
  const type = model && getRegionTypes(getProject())?.get(model.regionType);
  if (!type) return null;
  return (
    <TypeProperties>
      <RowLabel as="span" title={kCommonTxtName}>
        {kCommonTxtName}
      </RowLabel>
      <TypeName name={type.type} prototype={type} />
      <RowLabel as="span" title={kCommonTxtColor}>
        {kCommonTxtColor}
      </RowLabel>
      <TypeColorPicker colorIndex={type.colorIndex} onChange={colorIndex => void type.uaUpdateColor(colorIndex)} />
    </TypeProperties>
  );
});

interface EditorButtonsProps {
  generator: RegionGenerator;
  /** None for a new generator. */
  index: number | undefined;
  close: () => void;
}

/**
 * Which buttons appear depends on the index alone. Both branches take list.partial at the moment
 * of the click, not the generator of the last drawing, so that a field committed just before is
 * included.
 */
const EditorButtons = observer(function EditorButtons({ generator, index, close }: EditorButtonsProps) {
  const list = RegionGeneratorList.instance;
  if (!list) return null;
  if (index === undefined) {
    const create = localise('region-generator.create', 'Create');
    return (
      <Buttons>
        <StandardButton
          text={create}
          title={localise('region-generator.create.title', 'Create the generator')}
          aria-label={localise('region-generator.create.title', 'Create the generator')}
          icon="vki-tick"
          onClick={unlessRefused(() => {
            // Must come before the edit is cleared, or the typed settings would be gone and the
            // generator of the last drawing used. If it throws, the next two lines do not run and
            // the input stays in the form. An untouched form adds the default generator.
            void list.uaAddGenerator(list.partial ?? generator);
            list.setPartial(undefined);
            close();
          })}
        />
      </Buttons>
    );
  }
  const apply = localise('region-generator.apply', 'Apply');
  const remove = localise('region-generator.delete', 'Delete');
  // Apply compares by identity. Opening a generator puts the list's own object into the editor, so
  // the button starts disabled; each change makes a new object and enables it, even one that types
  // the old value again.
  return (
    <Buttons>
      <StandardButton
        text={remove}
        title={localise('region-generator.delete.title', 'Delete the generator')}
        aria-label={localise('region-generator.delete.title', 'Delete the generator')}
        icon="vki-trash"
        intent="destructive"
        onClick={() => void list.uaDeleteGenerator(index)}
      />
      <StandardButton
        text={apply}
        title={localise('region-generator.apply.title', 'Apply the changes')}
        aria-label={localise('region-generator.apply.title', 'Apply the changes')}
        icon="vki-tick"
        disabled={generator === list.generators[index]}
        disabledReason={localise('region-generator.apply.disabled', 'Nothing has changed')}
        onClick={unlessRefused(() => void list.uaEditGenerator(index, list.partial ?? generator))}
      />
    </Buttons>
  );
});

const Form = styled(Rows)`
  flex: 1;
  max-width: 520px;
`;

/**
 * The left margin equals the label column plus the gap: 84 + 8 = 92 pixels.
 */
const TypeProperties = styled.div`
  display: grid;
  grid-template-columns: 84px minmax(0, 1fr);
  align-items: center;
  gap: 8px;
  margin-left: 92px;
`;

const Buttons = styled.div`
  display: flex;
  flex: none;
  justify-content: flex-end;
  gap: 8px;
  padding-top: 8px;
`;
