/** The few icons of menus and dialogs, drawn with a line of one width at every size. */
import alertOctagon from '@tabler/icons/filled/alert-octagon.svg?raw';
import alertTriangle from '@tabler/icons/filled/alert-triangle.svg?raw';
import infoCircle from '@tabler/icons/filled/info-circle.svg?raw';
import arrowUp from '@tabler/icons/outline/arrow-up.svg?raw';
import check from '@tabler/icons/outline/check.svg?raw';
import chevronDown from '@tabler/icons/outline/chevron-down.svg?raw';
import chevronRight from '@tabler/icons/outline/chevron-right.svg?raw';
import chevronUp from '@tabler/icons/outline/chevron-up.svg?raw';
import deviceUsb from '@tabler/icons/outline/device-usb.svg?raw';
import file from '@tabler/icons/outline/file.svg?raw';
import folder from '@tabler/icons/outline/folder.svg?raw';
import folderPlus from '@tabler/icons/outline/folder-plus.svg?raw';
import notebook from '@tabler/icons/outline/notebook.svg?raw';
import pencil from '@tabler/icons/outline/pencil.svg?raw';
import x from '@tabler/icons/outline/x.svg?raw';
import styled from 'styled-components';

const sources = {
  check,
  chevronDown,
  chevronRight,
  chevronUp,
  cross: x,
  drive: deviceUsb,
  edit: pencil,
  error: alertOctagon,
  file,
  folder,
  folderPlus,
  info: infoCircle,
  project: notebook,
  up: arrowUp,
  warning: alertTriangle,
};
export type IconName = keyof typeof sources;

const filled: readonly IconName[] = ['error', 'info', 'warning'];

function pathsOf(source: string): string[] {
  return [...source.matchAll(/<path d="([^"]+)"/g)].map(match => match[1] ?? '');
}

export function Icon({ name, size = 16, className }: { name: IconName; size?: number; className?: string }) {
  return (
    <Drawing
      viewBox="0 0 24 24"
      width={size}
      height={size}
      className={className}
      aria-hidden
      $filled={filled.includes(name)}
    >
      {pathsOf(sources[name]).map(path => (
        <path key={path} d={path} vectorEffect="non-scaling-stroke" />
      ))}
    </Drawing>
  );
}

const Drawing = styled.svg<{ $filled: boolean }>`
  display: block;
  flex: none;
  fill: ${({ $filled }) => ($filled ? 'currentColor' : 'none')};
  stroke: ${({ $filled }) => ($filled ? 'none' : 'currentColor')};
  stroke-width: var(--icon-stroke);
  stroke-linecap: round;
  stroke-linejoin: round;
`;
