/** A note beside its trigger, shown while the pointer or the keyboard is there. It never takes the focus. */
import { FloatingArrow, FloatingPortal, useMergeRefs } from '@floating-ui/react';
import { getActiveTheme } from 'app/theme/active-theme';
import type { Theme } from 'app/theme/theme-interfaces';
import styled, { useTheme } from 'libs/varn-styled-components';
import { createContext, type HTMLAttributes, type ReactNode, type Ref, useContext } from 'react';
import { isReferenceHidden, useFloatingLayer } from './floating-open-state';
import { FloatingTrigger, type TriggerProps } from './floating-trigger';
import { floatingRootOf, kZIndexOfLayers } from './portal';
import { type TooltipOptions, useTooltip } from './use-tooltip';

const TooltipContext = createContext<ReturnType<typeof useTooltip> | undefined>(undefined);

function useTooltipContext() {
  const state = useContext(TooltipContext);
  if (!state) throw new Error('Tooltip components must be wrapped in <Tooltip />');
  return state;
}

export const Tooltip = ({ children, ...options }: TooltipOptions & { children?: ReactNode }) => (
  <TooltipContext value={useTooltip(options)}>{children}</TooltipContext>
);

export function TooltipTrigger(props: TriggerProps) {
  const { open, refs, getReferenceProps } = useTooltipContext();
  return (
    <FloatingTrigger {...props} isOpen={open} references={[refs.setReference]} getReferenceProps={getReferenceProps} />
  );
}

export interface TooltipColors {
  backgroundColor?: string;
  borderColor?: string;
}

interface TooltipContentProps extends HTMLAttributes<HTMLDivElement> {
  /** For the box and its arrow. */
  contentAndArrowStyling?: TooltipColors;
  ref?: Ref<HTMLDivElement>;
}

export const getDefaultBackgroundColor = (theme: Theme = getActiveTheme()): string => theme.tooltipBackgroundInfo;
export const getDefaultBorderColor = (theme: Theme = getActiveTheme()): string =>
  theme.isLight() ? theme.chromeBorderColor : theme.tooltipBackgroundInfo;

export function TooltipContent(props: TooltipContentProps) {
  const { open, refs } = useTooltipContext();
  if (!open) return null;
  return (
    <FloatingPortal root={floatingRootOf(refs.domReference.current)}>
      <Note {...props} />
    </FloatingPortal>
  );
}

function Note({ contentAndArrowStyling: colors, children, style, ref, ...rest }: TooltipContentProps) {
  const { refs, context, floatingStyles, getFloatingProps, arrowRef, middlewareData, setOpen, ...options } =
    useTooltipContext();
  const theme = useTheme();
  useFloatingLayer(context, !setOpen);
  return (
    <DefaultStyledTooltipContentContainer
      ref={useMergeRefs([refs.setFloating, ref])}
      $colors={colors}
      {...getFloatingProps(rest)}
      style={{
        ...floatingStyles,
        pointerEvents: options.keepContentOpenOnMouseOver ? 'auto' : 'none',
        ...style,
        visibility: isReferenceHidden({ middlewareData }) ? 'hidden' : 'visible',
      }}
    >
      <FloatingArrow
        ref={arrowRef}
        context={context}
        width={12}
        height={7}
        strokeWidth={1}
        fill={colors?.backgroundColor ?? getDefaultBackgroundColor(theme)}
        stroke={colors?.borderColor ?? getDefaultBorderColor(theme)}
      />
      {children}
    </DefaultStyledTooltipContentContainer>
  );
}

export const DefaultStyledTooltipContentContainer = styled.div<{ $colors?: TooltipColors }>`
  z-index: ${kZIndexOfLayers};
  box-sizing: border-box;
  width: max-content;
  max-width: min(320px, calc(100vw - 10px));
  padding: 8px 10px;
  border: 1px solid ${({ theme, $colors }) => $colors?.borderColor ?? getDefaultBorderColor(theme)};
  border-radius: ${({ theme }) => theme.popupBorderRadius};
  background: ${({ theme, $colors }) => $colors?.backgroundColor ?? getDefaultBackgroundColor(theme)};
  box-shadow: ${({ theme }) => theme.popupShadow};
  color: black;
  font-size: ${({ theme }) => theme.fontSize};
  line-height: 1.35;
  overflow-wrap: anywhere;
`;
