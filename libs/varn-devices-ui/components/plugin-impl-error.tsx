import { InlineWarning } from 'libs/components/inline-warning';

interface PluginImplErrorProps {
  errorMessage: string;
  functionName?: string;
  pluginName?: string;
}

/** In place of what a plug-in was to describe. */
export const PluginImplError = ({ errorMessage, functionName, pluginName }: PluginImplErrorProps) => (
  <InlineWarning
    showWarning
    title=""
    messages={[pluginName, functionName, errorMessage].filter(text => text !== undefined)}
  />
);
