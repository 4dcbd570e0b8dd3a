/**
 * A field whose text is only applied on request: by its button or the Enter key, after a check and, where the owner wants
 * it, a confirmation. What cannot be applied stays in the field.
 */
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { Icon } from './icon';
import { WarningPopup } from './indicators/warning-popup';
import { Input } from './input';
import { StandardButton } from './standard-buttons';
import { getTextColorFromIntent } from './text/text';

interface Validation {
  isValid: boolean;
  reason?: string;
}

interface ErrorInfo {
  title: string;
  message: string;
}

export interface InputWithButtonProps {
  /** The owner's; the empty text is never taken over. */
  value?: string;
  valueWasApplied?: (text: string) => unknown;
  validator?: (text: string) => Validation;
  /** Rewrites what was typed before it is shown and checked. */
  inputFilter?: (text: string) => string;
  confirmationCondition?: (text: string) => boolean;
  confirmationMsg?: string;
  /** Puts a failure of `valueWasApplied` into words. Without it the failure is the owner's to handle. */
  getErrorInfo?: (failure: unknown) => ErrorInfo;
  emptyValueIsValid?: boolean;
  disabled?: boolean;
  buttonIsDisabled?: boolean;
  applyButtonDisabledReason?: string;
  promptIconId?: string;
  placeholder?: string;
  width?: string | number;
  ariaLabel?: string;
}

const kDefaultIconSize = 14;

export const getIconSize = ({ fontSizeInPixels }: { fontSizeInPixels?: number } = {}): number =>
  fontSizeInPixels === undefined ? kDefaultIconSize : fontSizeInPixels + 2;

const kValid: Validation = { isValid: true };

export function InputWithButton(props: InputWithButtonProps) {
  const { value = '', inputFilter = text => text, validator, disabled, buttonIsDisabled } = props;
  const [initialValue, setInitialValue] = useState(value);
  const [internalValue, setInternalValue] = useState(value);
  const [validationInfo, setValidationInfo] = useState(kValid);
  const [isConfirming, setIsConfirming] = useState(false);
  const [errorInfo, setErrorInfo] = useState<ErrorInfo>();

  const showOwnersValue = (text: string) => {
    setInitialValue(text);
    setInternalValue(inputFilter(text));
    setValidationInfo(kValid);
  };
  useEffect(() => {
    if (value && value !== initialValue) showOwnersValue(value);
  });

  const inputFieldValueDidChange = (typed: string) => {
    const text = inputFilter(typed);
    setInternalValue(text);
    setValidationInfo(validator?.(text) ?? kValid);
  };

  const isDisabledByOwner = Boolean(disabled || buttonIsDisabled);
  const isChanged = internalValue !== initialValue;
  const isRefused = isChanged && ((internalValue === '' && !props.emptyValueIsValid) || !validationInfo.isValid);
  const applyButtonShouldBeDisabled = isDisabledByOwner || !isChanged || isRefused;

  const applyValue = async () => {
    try {
      await props.valueWasApplied?.(internalValue);
    } catch (failure) {
      if (!props.getErrorInfo) throw failure;
      setErrorInfo(props.getErrorInfo(failure));
    }
  };
  const applyButtonWasPressed = () => {
    if (props.confirmationCondition?.(internalValue)) setIsConfirming(true);
    else void applyValue();
  };

  // The key that answers a popup comes up here when the focus is back.
  const isEnterDown = useRef(false);
  const lookForSpecialKeys = (event: KeyboardEvent<HTMLInputElement>) => {
    if (event.key === 'Enter') {
      const isMeant = isEnterDown.current && !isRefused;
      isEnterDown.current = false;
      if (isMeant) event.currentTarget.blur();
      if (isMeant && !applyButtonShouldBeDisabled) applyButtonWasPressed();
    }
    if (event.key === 'Escape' && isChanged) {
      event.preventDefault(); // the dialog around the field stays open
      setInternalValue(initialValue);
      setValidationInfo(kValid);
    }
  };

  return (
    <Row style={{ width: props.width }}>
      <FieldWithIcon>
        <Input
          role="searchbox"
          value={internalValue}
          placeholder={props.placeholder}
          title={validationInfo.isValid ? undefined : validationInfo.reason}
          disabled={disabled}
          aria-label={props.ariaLabel}
          aria-invalid={!validationInfo.isValid || undefined}
          $isValid={validationInfo.isValid}
          style={{ paddingRight: validationInfo.isValid && !props.promptIconId ? undefined : getIconSize() + 14 }}
          onChange={event => inputFieldValueDidChange(event.target.value)}
          onKeyDown={event => {
            isEnterDown.current = event.key === 'Enter';
            if (isEnterDown.current) event.stopPropagation(); // the field is left when it comes up
            if (event.key === 'Escape' && isChanged) event.preventDefault(); // what was typed goes then
          }}
          onKeyUp={lookForSpecialKeys}
        />
        <FieldIcon isValid={validationInfo.isValid} promptIconId={props.promptIconId} />
      </FieldWithIcon>
      <StandardButton
        size="xsmall"
        text={localise('input-with-button.InputFieldButton.buttonText', 'Apply')}
        title={localise('input-with-button.InputFieldButton.buttonTitle', 'Apply value')}
        disabled={applyButtonShouldBeDisabled}
        disabledReason={isDisabledByOwner ? props.applyButtonDisabledReason : undefined}
        onClick={applyButtonWasPressed}
        extraContent={
          <>
            <WarningPopup
              showMessage={isConfirming}
              takesFocus
              appearFrom="bottom"
              messages={[{ message: { details: props.confirmationMsg } }]}
              confirmOptions={[
                {
                  text: localise('input-with-button.confirmOptions.apply-text', 'Apply'),
                  onConfirm: () => void applyValue().finally(() => setIsConfirming(false)),
                },
              ]}
              dismissText={localise('input-with-button.WarningPopup.dismiss-text-cancel', 'Cancel')}
              onMessageDismissed={() => setIsConfirming(false)}
            />
            <WarningPopup
              showMessage={errorInfo !== undefined}
              takesFocus
              appearFrom="bottom"
              messages={[{ message: { title: errorInfo?.title, details: errorInfo?.message } }]}
              dismissText={localise('input-with-button.WarningPopup.dismiss-text-ok', 'OK')}
              onMessageDismissed={() => setErrorInfo(undefined)}
            />
          </>
        }
      />
    </Row>
  );
}

function FieldIcon({ isValid, promptIconId }: { isValid: boolean; promptIconId?: string }) {
  if (!isValid) {
    return (
      <PlacedIcon
        iconId="vki-warning"
        size={getIconSize()}
        color={getTextColorFromIntent('warning')}
        title={localise('input-with-button.InputFieldIcon.warning-text', 'Please enter a valid value.')}
      />
    );
  }
  if (!promptIconId) return null;
  return <PlacedIcon iconId={promptIconId} size={getIconSize()} color={getTextColorFromIntent('dim')} />;
}

const Row = styled.div`
  display: flex;
  flex: 1;
  align-items: center;
  gap: 6px;
  min-width: 0;
`;

const FieldWithIcon = styled.div`
  position: relative;
  display: flex;
  flex: 1;
  align-items: center;
  min-width: 0;
`;

const PlacedIcon = styled(Icon)`
  position: absolute;
  right: 8px;
`;
