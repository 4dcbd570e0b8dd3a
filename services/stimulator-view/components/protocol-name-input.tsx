import { InputWithErrorTooltip } from 'libs/components/text-input/input-with-error-tool-tip';
import { localise } from 'libs/localisation/localise';
import { observer } from 'mobx-react-lite';
import { type ComponentProps, useEffect, useState } from 'react';
import type { StimulatorModel } from '../stimulator-model';
import type { StimulatorProtocol } from '../stimulator-protocol';
import { localisedProtocolNameErrorMessages } from '../util/stimulator-types-and-utilities';

interface ProtocolNameInputProps extends ComponentProps<typeof InputWithErrorTooltip> {
  protocol: StimulatorProtocol;
  model: StimulatorModel;
}

/** What cannot be the name gives way to the present one when the field is left. */
export const ProtocolNameInput = observer(function ProtocolNameInput({
  protocol,
  model,
  ...field
}: ProtocolNameInputProps) {
  const { name } = protocol;
  const [text, setText] = useState(name);
  useEffect(() => setText(name), [protocol, name]);

  const check = model.validatePotentialProtocolName(text);
  const isValid = check.success || (check.error === 'protocolAlreadyExists' && protocol.areNamesEqual(text.trim()));
  const isTaken = !isValid && !check.success && check.error === 'protocolAlreadyExists';
  const commit = () => {
    if (isValid && text.trim() !== name) protocol.uaSetName(text);
  };
  return (
    <InputWithErrorTooltip
      {...field}
      value={text}
      placeholder={localise('stimulator-view.protocol-name-input.placeholder-text', 'Enter a unique name')}
      errorMessageContent={isTaken ? localisedProtocolNameErrorMessages.protocolAlreadyExists : undefined}
      onChange={({ target }) => setText(target.value)}
      onKeyDown={({ key }) => key === 'Enter' && commit()}
      onBlur={() => {
        commit();
        setText(protocol.name);
      }}
    />
  );
});
