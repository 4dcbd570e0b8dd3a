import { getActiveTheme } from 'app/theme/active-theme';
import { getDisplayName } from 'libs/components/hoc/get-display-name';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { ComponentType, MouseEvent } from 'react';

export interface SidebarPropertiesProps {
  propertiesViewId?: string;
  /** Presses do nothing, and the box shows whether the view has the focus. */
  propertiesType?: 'focus-only';
  isFocused?: boolean;
  /** Draws the focus line inside the box. */
  asBorder?: boolean;
  /** False keeps the box at the size of its content; else it fills its container. */
  flex?: boolean;
  onSelected?(): void;
}

const Box = styled.div<{ $fills: boolean; $isSelectable: boolean; $line: string | undefined; $asBorder: boolean }>`
  display: flex;
  position: relative;
  box-sizing: border-box;
  max-width: 100%;
  ${({ $fills }) => ($fills ? 'flex: 1; min-width: 0; min-height: 0;' : 'flex: none;')}
  ${({ $isSelectable }) => ($isSelectable ? 'z-index: 10;' : 'user-select: none;')}
  ${({ $line, $asBorder }) => $line && `${$asBorder ? 'border' : 'outline'}: 1px solid ${$line};`}
`;

/** A press on the view shows its properties in the sidebar. Of nested views the innermost wins. */
export const withSidebarProperties =
  () =>
  <P extends object>(View: ComponentType<P>): ComponentType<P & SidebarPropertiesProps> => {
    const WithSidebarProperties = observer((props: P & SidebarPropertiesProps) => {
      const { propertiesViewId, propertiesType, isFocused = false, asBorder = false, flex = true, onSelected } = props;
      const isSelectable = propertiesType !== 'focus-only';
      const select = (event: MouseEvent) => {
        onSelected?.();
        getUIStore()?.persistentStore?.activeProperties.set(propertiesViewId);
        event.stopPropagation();
      };
      return (
        <Box
          $fills={flex}
          $isSelectable={isSelectable}
          $line={!isSelectable && isFocused ? getActiveTheme().outline : undefined}
          $asBorder={asBorder}
          onMouseDown={isSelectable ? select : undefined}
        >
          <View {...props} />
        </Box>
      );
    });
    WithSidebarProperties.displayName = `withSidebarProperties(${getDisplayName(View)})`;
    return WithSidebarProperties as unknown as ComponentType<P & SidebarPropertiesProps>;
  };
