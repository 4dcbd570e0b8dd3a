import { Option, Select } from 'libs/components/select';

interface PickerProps<T extends string> {
  options: readonly T[];
  selected: T | undefined;
  /** Its name as well. */
  title: string;
  /** The option itself when absent. */
  describe?: (option: T) => string;
  /** Headings for the options, in their order. */
  groups?: readonly { label: string; options: readonly T[] }[];
  onSelected: (option: T) => void;
  className?: string;
}

/** A list from which one text of a fixed set is chosen. */
export function Picker<T extends string>(props: PickerProps<T>) {
  const { options, selected, title, describe = option => option, groups, onSelected, className } = props;
  const list = (shown: readonly T[]) =>
    shown.map(option => (
      <Option key={option} value={option}>
        {describe(option)}
      </Option>
    ));
  return (
    <Select
      className={className}
      title={title}
      aria-label={title}
      value={selected}
      onChange={({ target }) => {
        const option = options.find(candidate => candidate === target.value);
        if (option !== undefined) onSelected(option);
      }}
    >
      {groups
        ? groups.map(({ label, options: shown }) => (
            <optgroup key={label} label={label}>
              {list(shown)}
            </optgroup>
          ))
        : list(options)}
    </Select>
  );
}
