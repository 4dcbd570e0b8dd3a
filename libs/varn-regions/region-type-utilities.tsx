/** The controls by which users give regions a type, and name and colour the types. */
import { generateUniqueName } from 'libs/chart-dataset/generate-unique-name';
import { getAllColorSelectorColors } from 'libs/color/colors';
import { AutoCompleteInput } from 'libs/components/autocomplete-input';
import { ColorPicker } from 'libs/components/colors/color-picker';
import { usePassedOnFocus } from 'libs/components/focus-in-layers';
import { FocusInput } from 'libs/components/focus-input';
import { Option, Select } from 'libs/components/select';
import { generateUUID } from 'libs/utility/uuid';
import { getProject } from 'libs/varn-project/project-access';
import { observer } from 'mobx-react-lite';
import { type RefObject, useRef } from 'react';
import type { PrototypeRegion } from './prototype-region';
import { getRegionTypes, type RegionTypeEntry, type RegionTypes } from './region-types-access';
import { kNewType, kNoType } from './regions-interfaces';

interface RegionTypePickerProps {
  selected: RegionTypeEntry;
  /** With "No type" at their end. */
  types: readonly RegionTypeEntry[];
  onSelected(typeId: string): void;
  /** The user has named a new type. */
  onCommitted(name: string): void;
  onBlur?(): void;
  disabled?: boolean;
  autoFocus?: boolean;
  id?: string;
  className?: string;
}

/** What the user typed, as types are named: two that look alike would split the table. */
const readTypeName = (text: string): string => text.trim().normalize('NFC');

/** Choosing "New type" is up to the owner: a region of that type makes this a text field. */
export function RegionTypePicker(props: RegionTypePickerProps) {
  const hadFocus = useRef(false);
  const Picker = props.selected.id === kNewType ? NewTypeField : TypeList;
  return <Picker {...props} hadFocus={hadFocus} />;
}

interface PickerProps extends RegionTypePickerProps {
  /** The field and the list, which follow each other, share it. */
  hadFocus: RefObject<boolean>;
}

function NewTypeField({ types, onCommitted, onBlur, className, hadFocus }: PickerProps) {
  const box = useRef<HTMLDivElement>(null);
  usePassedOnFocus(box, hadFocus);
  return (
    <div ref={box} style={{ display: 'contents' }}>
      <AutoCompleteInput
        className={className}
        autofocus
        value=""
        placeholder="Define the region type"
        aria-label="Region type"
        suggestions={types.map(({ type }) => type)}
        onValueCommit={text => onCommitted(types.some(({ type }) => type === text) ? text : readTypeName(text))}
        onBlur={onBlur}
      />
    </div>
  );
}

function TypeList({ selected, types, onSelected, disabled, autoFocus = true, id, className, hadFocus }: PickerProps) {
  const list = useRef<HTMLSelectElement>(null);
  usePassedOnFocus(list, hadFocus);
  const options = [{ id: kNewType, type: kNewType }, ...types];
  return (
    <Select
      ref={list}
      id={id}
      className={className}
      style={{ maxWidth: '100%' }} // a list is as wide as its longest name, which users give
      data-testid="region-type-dropdown"
      aria-label="Region type"
      disabled={disabled}
      autoFocus={autoFocus}
      value={options.findIndex(({ type }) => type === selected.type)}
      onChange={({ target }) => {
        const chosen = options[Number(target.value)];
        if (chosen) onSelected(chosen.id);
      }}
    >
      {options.map((option, index) => (
        <Option key={option.id} value={index}>
          {option.type}
        </Option>
      ))}
    </Select>
  );
}

/** Of a type with exactly that name, which is made when there is none. Nothing for a name that no type can have. */
export function createRegionType(name: string, types: RegionTypes): string | undefined {
  if (name.trim() === '' || name === kNoType || name === kNewType) return undefined;
  const existing = types.item(name);
  if (existing) return existing.id;
  const id = generateUUID();
  types.uaCreate(id, name);
  return id;
}

/** With the name of another type it becomes that one. The names of what is no type get a number. */
export function renameRegionType(newName: string, prototype: PrototypeRegion): void {
  const name = readTypeName(newName);
  if (!prototype.isSpecificType() || name === '' || name === prototype.type) return;
  const types = getRegionTypes(getProject());
  const namesake = types?.items.find(other => other !== prototype && other.type === name);
  if (namesake) types?.uaMerge(prototype.id, namesake.id);
  else void prototype.uaUpdateName(generateUniqueName(name, [kNoType, kNewType]));
}

export const TypeName = ({ name, prototype }: { name: string; prototype: PrototypeRegion }) => (
  <FocusInput
    ariaLabel="Region type name"
    initialValue={name}
    isDisabled={!prototype.isSpecificType()}
    onValueCommitted={newName => renameRegionType(newName, prototype)}
  />
);

export const TypeColorPicker = observer(function TypeColorPicker({
  colorIndex,
  onChange,
}: {
  colorIndex: number;
  onChange(colorIndex: number): void;
}) {
  return (
    <ColorPicker
      colors={getAllColorSelectorColors()}
      selectedIndex={colorIndex}
      popupTitle="Region type color"
      hoverText="Edit region type color"
      onChange={onChange}
    />
  );
});
