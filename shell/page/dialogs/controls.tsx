/** The few controls of the shell's dialogs. */
import { css, styled } from 'styled-components';

const primary = css`
  border-color: var(--accent-fill);
  background: var(--accent-fill);
  color: #fff;
  &:hover:not([aria-disabled='true']) {
    border-color: var(--other-accent);
    background: color-mix(in srgb, var(--accent-fill) 92%, var(--foreground));
  }
  &:active:not([aria-disabled='true']) {
    background: color-mix(in srgb, var(--accent-fill) 86%, #000);
  }
`;

const secondary = css`
  border-color: var(--other-accent);
  background: none;
  color: var(--accent-ink);
  &:hover {
    background: color-mix(in srgb, var(--other-accent) 12%, transparent);
  }
  &:active {
    background: color-mix(in srgb, var(--other-accent) 22%, transparent);
  }
`;

export const Button = styled.button<{ $primary?: boolean }>`
  flex: none;
  height: var(--control);
  min-width: 72px;
  max-width: 100%;
  margin: 0;
  padding: 0 10px;
  overflow: hidden;
  border: 1px solid;
  border-radius: var(--radius);
  font: 600 var(--fontSize) / 20px var(--font);
  white-space: nowrap;
  text-overflow: ellipsis;
  transition: background-color var(--fade);
  outline: 0;
  ${({ $primary }) => ($primary ? primary : secondary)}
  &:focus-visible {
    box-shadow: 0 0 0 1px var(--popupBackground), 0 0 0 2px var(--focusColor);
  }
  &[aria-disabled='true'] {
    opacity: 0.5;
  }
`;

export const IconButton = styled.button`
  flex: none;
  display: grid;
  place-items: center;
  width: 24px;
  height: 24px;
  margin: 0;
  padding: 0;
  border: 0;
  border-radius: var(--radius-small);
  background: none;
  color: var(--textColor-2);
  outline: 0;
  &:hover {
    background: color-mix(in srgb, var(--uiColor-4) 40%, transparent);
  }
  &:focus-visible {
    box-shadow: 0 0 0 1px var(--focusColor);
  }
`;

export const fieldStyle = css`
  height: 24px;
  min-width: 0;
  margin: 0;
  padding: 0 8px;
  border: 1px solid var(--inputBorderColor);
  border-radius: var(--radius);
  background: var(--inputBackgroundColor);
  color: var(--inputTextColor);
  font: inherit;
  line-height: 20px;
  box-shadow: inset 0 -1px 0 var(--field-baseline);
  outline: 0;
  &:focus {
    box-shadow: 0 0 0 1px var(--focusColor);
  }
  &[aria-invalid='true'] {
    box-shadow: inset 0 -2px 0 var(--other-warning);
  }
`;

export const Field = styled.input`
  ${fieldStyle}
  user-select: text;
`;

/** Why something typed is refused. */
export const Trouble = styled.div.attrs({ role: 'alert' })`
  color: var(--warning-ink);
  font-size: 12px;
  line-height: 16px;
  overflow-wrap: anywhere;
`;
