export { FormButton } from './form-button';
export * from './form-rows';
export { Separator } from './separator';
