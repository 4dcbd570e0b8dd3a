/*
 * Merges Theme into the library's DefaultTheme, so styled components see its members.
 */
import 'styled-components';
import type { Theme } from './theme-interfaces';

declare module 'styled-components' {
  export interface DefaultTheme extends Theme {}
}
