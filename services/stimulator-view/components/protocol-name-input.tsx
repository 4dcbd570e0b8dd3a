import { InputWithErrorTooltip } from 'libs/components/text-input/input-with-error-tool-tip';
import { useTypedText } from 'libs/components/typed-text';
import { localise } from 'libs/localisation/localise';
import { observer } from 'mobx-react-lite';
import type { ComponentProps } from 'react';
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
  const findRefusal = (text: string) => {
    const check = model.validatePotentialProtocolName(text);
    return check.success || (check.error === 'protocolAlreadyExists' && protocol.areNamesEqual(text.trim()))
      ? undefined
      : check.error;
  };
  const typed = useTypedText({
    ownersText: name,
    refusalOf: findRefusal,
    handOver: text => text.trim() !== protocol.name && protocol.uaSetName(text),
  });
  return (
    <InputWithErrorTooltip
      {...field}
      value={typed.text}
      placeholder={localise('stimulator-view.protocol-name-input.placeholder-text', 'Enter a unique name')}
      errorMessageContent={
        findRefusal(typed.text) === 'protocolAlreadyExists'
          ? localisedProtocolNameErrorMessages.protocolAlreadyExists
          : undefined
      }
      onChange={({ target }) => typed.type(target.value)}
      onKeyDown={event => event.key === 'Enter' && typed.finish(event)}
      onBlur={() => {
        typed.leave();
        if (typed.state === 'refused') typed.drop();
      }}
    />
  );
});
