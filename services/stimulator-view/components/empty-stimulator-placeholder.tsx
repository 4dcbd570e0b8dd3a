/*
 * Shows a given message as the prompt of an empty view.
 */
import { EmptyPrompt, PromptSpan } from 'libs/components/empty-prompt';

export const EmptyStimulatorPlaceholder = ({ message }: { message: string }) => (
  <EmptyPrompt>
    <PromptSpan>{message}</PromptSpan>
  </EmptyPrompt>
);
