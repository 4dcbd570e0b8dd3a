import type { Signal } from 'libs/chart-dataset/signal';
import { FocusInput } from 'libs/components/focus-input';
import { localise } from 'libs/localisation/localise';
import { kSanitiseCharacterBlacklistRegex } from 'libs/utility/css-string-sanitise';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';

interface SignalNameProps {
  model: Signal;
  className?: string;
  commitOnUnmount?: boolean;
  /** Among which the hover text tells the signal apart. */
  allSignals?: readonly Signal[];
}

/** The field in which users rename a signal. Empty while the signal has no name of the user's. */
export const SignalName = observer(function SignalName(props: SignalNameProps) {
  const { model, className, commitOnUnmount = true, allSignals } = props;
  const currentName = model.editableName ?? '';
  const commit = (text: string) => {
    const name = text.trim(); // the table, for one, finds signals by their names, and nobody sees a blank at the end
    if (name !== currentName) void model.uaSetSignalName(name);
  };
  return (
    <Row className={className} data-testid="signal-name-input">
      <FocusInput
        ariaLabel={localise('signal-name.label', 'Signal name')}
        title={allSignals ? model.getUniqueDisplayName(allSignals) : model.displayName}
        initialValue={currentName}
        placeholder={model.displayName}
        blacklistRegex={kSanitiseCharacterBlacklistRegex}
        commitOnUnmount={commitOnUnmount}
        onValueCommitted={commit}
      />
    </Row>
  );
});

const Row = styled.div`
  display: flex;
  flex: 1;
  min-width: 0;

  & input {
    flex: 1;
    min-width: 0;
  }
  & input:focus::placeholder {
    color: transparent;
  }
`;
