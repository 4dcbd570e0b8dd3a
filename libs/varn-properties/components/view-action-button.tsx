import { StandardButton } from 'libs/components/standard-buttons';
import { observer } from 'mobx-react-lite';

export interface PropertiesViewActionOptions<M = unknown, C = unknown> {
  description?: string | ((model: M) => string);
  /** The hover text. */
  longDescription?: string;
  iconId?: string;
  /** "warn" for what destroys. */
  actionIntent?: string;
  onClick?: (model: M, container: C) => void;
}

interface ActionProps<M, C> {
  model: M;
  container: C;
}

/** Makes a section that is no more than a button. */
export const makePropertiesViewActionButton =
  <M, C>({ description = '', longDescription, iconId, actionIntent, onClick }: PropertiesViewActionOptions<M, C>) =>
  () =>
    // biome-ignore lint/correctness/noComponentHookFactories: a plug-in makes its section once
    observer(function ComponentWithPropertiesViewAction({ model, container }: ActionProps<M, C>) {
      const text = typeof description === 'string' ? description : model ? description(model) : '';
      return (
        <StandardButton
          size="standard"
          text={text}
          icon={iconId}
          title={longDescription ?? text}
          intent={actionIntent === 'warn' ? 'destructive' : 'standard'}
          onClick={() => onClick?.(model, container)}
        />
      );
    });
