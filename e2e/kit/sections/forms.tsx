import { BackgroundGrid } from 'libs/components/background-grid';
import {
  ControlColumn,
  ControlColumnBetweenGroupSpacer,
  ControlColumnBetweenItemSpacer,
  ControlColumnGroup,
} from 'libs/components/control-column';
import { ControlRow, ControlRowBetweenItemSpacer, ControlRowFlexibleSpacer } from 'libs/components/control-row';
import DetachedScrollbar from 'libs/components/detached-scrollbar';
import { FocusInput } from 'libs/components/focus-input';
import { ButtonWithIcon, DropdownIcon, FontIconButton } from 'libs/components/font-icon-button';
import { FormButton, Row, RowDescription, RowLabel, Rows, RowValue, Separator } from 'libs/components/forms';
import { ConfirmCancel } from 'libs/components/forms/confirm-cancel';
import { PrimaryActionButton } from 'libs/components/forms/form-button';
import { Glyph } from 'libs/components/glyph';
import SecondaryButton from 'libs/components/secondary-button';
import { StandardButton } from 'libs/components/standard-buttons';
import { SubtleButton } from 'libs/components/subtle-button';
import { Forced } from '../parts';

export const title = 'Forms';

const ignore = () => undefined;

export default function Forms() {
  const field = (name: string, properties: Partial<Parameters<typeof FocusInput>[0]>) => (
    <Row>
      <RowLabel>{name}</RowLabel>
      <FocusInput initialValue="" onValueCommitted={ignore} ariaLabel={name} {...properties} />
    </Row>
  );
  return (
    <Rows>
      {field('Rest', { initialValue: 'Heart rate' })}
      {field('Empty', { placeholder: 'Annotation name', isPrompt: true })}
      <Forced state="focus">{field('Focused', { initialValue: 'Heart' })}</Forced>
      {field('Invalid', { initialValue: '12,4o', isInvalid: true })}
      <Forced state="focus">{field('Invalid, focused', { initialValue: '12,4o', isInvalid: true })}</Forced>
      {field('Refused', { initialValue: 'a/b', hasError: true })}
      {field('Disabled', { initialValue: 'Recording 3', isDisabled: true })}
      {field('Number', { initialValue: '16', children: <FormButton>Apply</FormButton> })}
      <Row>
        <RowLabel>A name that is too long</RowLabel>
        <RowValue>
          Left hand, 30 % of maximum, held for four seconds.
          <RowDescription>Its settings follow from the unit.</RowDescription>
        </RowValue>
      </Row>
      <Separator />
      <Row>
        <SecondaryButton>
          <Glyph iconId="vki-add" />
          <span>add block</span>
        </SecondaryButton>
        <SubtleButton>subtle</SubtleButton>
        <SecondaryButton disabled>disabled</SecondaryButton>
        <PrimaryActionButton>apply</PrimaryActionButton>
        <ButtonWithIcon iconId="vki-caret-right" transform="rotate(90deg)">
          plain
        </ButtonWithIcon>
        <FontIconButton iconId="vki-edit" title="Edit" />
        <DropdownIcon />
      </Row>
      <ControlRow addSpaceAbove>
        <StandardButton text="One" />
        <ControlRowBetweenItemSpacer />
        <StandardButton text="Two" />
        <ControlRowFlexibleSpacer />
        <ConfirmCancel confirm={ignore} cancel={ignore} />
      </ControlRow>
      <div style={{ height: 18, display: 'grid' }}>
        <DetachedScrollbar direction="horizontal" position={400} max={3000} />
      </div>
      <div style={{ height: 130 }}>
        <BackgroundGrid>
          <ControlColumn size="large" addSpaceLeft addVerticalIndent>
            <ControlColumnGroup>
              <FontIconButton iconId="vki-add" title="Add" />
              <ControlColumnBetweenItemSpacer />
              <FontIconButton iconId="vki-remove" title="Remove" />
            </ControlColumnGroup>
            <ControlColumnBetweenGroupSpacer showBorder />
            <FontIconButton iconId="vki-gears" title="Settings" />
          </ControlColumn>
        </BackgroundGrid>
      </div>
    </Rows>
  );
}
