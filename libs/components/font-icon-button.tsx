/** Icons as blocks, inline and in buttons; owners restyle them through the class of the icon. */
import { kUIDisabledOpacity, type Theme } from 'app/theme/theme-interfaces';
import styled, { useTheme } from 'libs/varn-styled-components';
import type { ButtonHTMLAttributes, HTMLAttributes, Ref } from 'react';
import { Button } from './button';
import { Glyph } from './glyph';

/** For icons, lines and marks; texts have intents of their own. */
export function intentToColor(theme: Theme, intent?: string): string {
  // Intents that mean much the same share one colour: 'warn', 'warning' and 'destructive' all give
  // the theme's "warning". An unknown or missing intent falls through to the plain foreground, so
  // a caller gets a colour in every case.
  switch (intent) {
    case 'action':
    case 'info':
      return theme.otherColor('accent');
    case 'warn':
    case 'warning':
    case 'destructive':
      return theme.otherColor('warning');
    case 'danger':
    case 'error':
      return theme.otherColor('danger');
    case 'success':
      return theme.otherColor('success');
    default:
      return theme.foreground;
  }
}

interface FontIconDivProps extends HTMLAttributes<HTMLDivElement> {
  iconId: string;
  /** Such as "22px". */
  iconSize?: string;
  intent?: string;
}

/**
 * Without an intent no colour is set inline, so the icon keeps the colour of the text around it
 * instead of the default of `intentToColor`. Without `iconSize` it is likewise as large as the
 * surrounding font.
 */
export function FontIconDiv({ iconId, iconSize, intent, children, ...rest }: FontIconDivProps) {
  const theme = useTheme();
  return (
    <Block {...rest}>
      {children}
      <Glyph iconId={iconId} style={{ fontSize: iconSize, color: intent && intentToColor(theme, intent) }} />
    </Block>
  );
}

const Block = styled.div`
  display: flex;
  align-items: center;
`;

interface FontIconSpanProps extends HTMLAttributes<HTMLSpanElement> {
  iconId: string;
  disabled?: boolean;
}

/**
 * `disabled` only dims the icon; handlers in `rest` still run. The caller's `style` is spread
 * last, so an opacity given there wins over the dimming.
 */
export function FontIconSpan({ iconId, disabled, style, ...rest }: FontIconSpanProps) {
  return (
    <Inline {...rest} style={{ opacity: disabled ? kUIDisabledOpacity : undefined, ...style }}>
      <Glyph iconId={iconId} />
    </Inline>
  );
}

/**
 * The glyph is a block, so this inline box is what lets it stand within a line of text.
 */
const Inline = styled.span`
  display: inline-flex;
  vertical-align: middle;
`;

interface IconButtonProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  iconId: string;
  ref?: Ref<HTMLButtonElement>;
}

/** Its children come before the icon. */
export const FontIconButton = ({ iconId, children, ...rest }: IconButtonProps) => (
  <BareButton {...rest}>
    {children}
    <Glyph iconId={iconId} />
  </BareButton>
);

/** Shows and hides something. */
export const ToggleButton = FontIconButton;

/**
 * The font size is what sizes the icon, as a glyph is 1em wide and high: 16px plus 4px of padding
 * on either side makes 24px. The hover ground is limited to enabled buttons.
 */
const BareButton = styled(Button)`
  min-height: 0;
  padding: 4px;
  background: transparent;
  font-size: 16px;

  &:hover:enabled {
    background: ${({ theme }) => theme.uiColor(1)};
  }
`;

interface ButtonWithIconProps extends IconButtonProps {
  /** Of the icon, such as "rotate(90deg)". */
  transform?: string;
}

/**
 * Without children the `Before` span is left out too, or its 6px margin would push a lone icon off
 * centre. The inline 16px outranks a font size from the icon's class.
 */
export const ButtonWithIcon = ({ iconId, transform, children, ...rest }: ButtonWithIconProps) => (
  <Button {...rest}>
    {children && <Before>{children}</Before>}
    <Glyph iconId={iconId} style={{ fontSize: 16, transform }} />
  </Button>
);

interface DivWithIconProps extends HTMLAttributes<HTMLDivElement> {
  iconId: string;
  /** As `align-self` of the icon. */
  align?: string;
}

/**
 * Without `align` the icon is centred by `Block`; "flex-start" keeps it at the top beside a text
 * of several lines.
 */
export const DivWithIcon = ({ iconId, align, children, ...rest }: DivWithIconProps) => (
  <Block {...rest}>
    {children && <Before>{children}</Before>}
    <Glyph iconId={iconId} style={{ fontSize: 16, alignSelf: align }} />
  </Block>
);

const Before = styled.span`
  margin-right: 6px;
`;

/** Stands after the current value of what can be opened. */
export const DropdownIcon = () => <Caret iconId="vki-caret-down" />;

const Caret = styled(Glyph)`
  color: ${({ theme }) => theme.chevron};
  font-size: 12px;
`;
