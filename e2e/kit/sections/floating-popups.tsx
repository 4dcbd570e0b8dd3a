/*
 * Shows popovers, popups, dropdowns, help and tooltips side by side, some opened by a click and
 * some held open from the start. Those of the first row open and close by themselves or through
 * local state, which is what the tests on focus, layers and Escape work with. The rows below are
 * controlled to stay open, so that placement, arrows and colours can be seen without any input.
 * Their settings keep them from taking the focus or locking the page, since other sections may be
 * on the same page.
 */
import { PrimaryActionButton, SecondaryActionButton } from 'libs/components/action-buttons';
import { Tooltip, TooltipContent, TooltipTrigger } from 'libs/components/floating-tooltip';
import type { AppearFrom } from 'libs/components/hoc/popup-placement';
import { withDropdown } from 'libs/components/hoc/with-dropdown';
import { withPopup } from 'libs/components/hoc/with-popup';
import { InLineHelpPopoverTitle, InLineHelpText, InLineHelpTitle, InlineHelp } from 'libs/components/inline-help';
import { InlineTip } from 'libs/components/inline-tip';
import { Popover } from 'libs/components/popover/popover';
import { PopoverContent } from 'libs/components/popover/popover-content';
import { PopoverTrigger } from 'libs/components/popover/popover-trigger';
import { PopoverDialog, type PopoverDialogIntent } from 'libs/components/popover-dialog';
import { PopoverWithOptions } from 'libs/components/popover-with-options';
import { StyledPopupContent } from 'libs/components/popup-content';
import { DropdownButton, StandardButton } from 'libs/components/standard-buttons';
import { StyledText } from 'libs/components/text/styled-text';
import {
  WarningPopover,
  WarningPopoverBody,
  WarningPopoverButton,
  WarningPopoverButtons,
  WarningPopoverContent,
  WarningPopoverDescription,
} from 'libs/components/warning-popover';
import { WarningTooltip } from 'libs/components/warning-tooltip';
import { useEffect, useState } from 'react';
import { Row } from '../parts';

export const title = 'Popovers, popups and tooltips';

/** Shown without taking the page from the other sections. */
const open = {
  control: { controlled: true, open: true },
  overlay: { active: false, lockScroll: false },
  modalFocus: false,
} as const;

/**
 * Wrapped once at module level, so that all anchored samples share one component type and keep
 * their popups mounted across renders.
 */
const SamplePopup = withPopup()(StyledPopupContent);

/**
 * The relative position makes the span the box against which an absolutely placed popup is
 * measured, so the popup belongs to its own button and not to the page. Exactly one kind of arrow
 * is asked for: without small, hasArrow is true and hasSmallArrow undefined; with it, hasArrow is
 * false and hasSmallArrow true. The popup is always shown and lets the mouse through, so it does
 * not block what lies beneath it.
 */
const Anchored = ({ from, small }: { from: AppearFrom; small?: boolean }) => (
  <span style={{ position: 'relative' }}>
    <StandardButton text={from} />
    <SamplePopup
      show
      passthroughMouseEvents
      appearFrom={from}
      appearFromIsFixed
      expectedWidth={150}
      hasArrow={!small}
      hasSmallArrow={small}
      popupStyle="tooltip"
    >
      <div style={{ width: 126 }}>Appears from the {from}</div>
    </SamplePopup>
  </span>
);

/**
 * The first function draws what drops down and gets closeDropdown to close it from within; the
 * second draws the button from the text passed to the whole. It is used twice, on the page and
 * inside a popover. The second use gives the Escape test a layer of another kind: Escape must
 * close the dropdown first and leave the popover around it open.
 */
const ColorDropdown = withDropdown()(
  ({ closeDropdown }: { closeDropdown?: () => void }) => (
    <StandardButton text="Choose and close" onClick={closeDropdown} />
  ),
  ({ text }: { text: string }) => <DropdownButton text={text} />,
);

/**
 * A popover fixed open with one intent, whose name is also the text of the button. The title prop
 * is renamed to heading on the way in, because title is already the exported name of this section.
 * Without a title, as for the standard intent, undefined is passed on. The shared open settings
 * are spread onto the popover, so neither a click on the button nor Escape can change its open
 * state.
 */
const Dialog = ({ intent, title: heading }: { intent: PopoverDialogIntent; title?: string }) => (
  <Popover {...open}>
    <PopoverTrigger asChild>
      <StandardButton text={intent} />
    </PopoverTrigger>
    <PopoverDialog intent={intent} title={heading}>
      Outputs 1 and 2 were stopped.
    </PopoverDialog>
  </Popover>
);

/**
 * The button texts in the first row are what floating.test.ts looks for, such as 'Popover',
 * 'More', 'Inner', 'Options' and 'Delete stage', so changing one breaks a test. The order of the
 * buttons in the options popover counts as well: the test expects Tab to go through Forget,
 * Cancel, Upgrade and Close and then start again at Forget.
 */
export default function Popups() {
  // The options popover exists only while this is true: its onClose sets it back and so removes
  // it. The popovers beside it are given no open state from here.
  const [hasOptions, setHasOptions] = useState(false);
  // Runs after the first drawing, with an empty dependency list, so it is not repeated when the
  // options open or close. If the page has no element with the id 'portal', the optional calls do
  // nothing.
  useEffect(() => {
    // Tooltips that stand open for good are a part of the page, which the checker wants named.
    const portal = document.getElementById('portal');
    // Role and label belong together: a region counts as a landmark only when it has an accessible
    // name.
    portal?.setAttribute('role', 'region');
    portal?.setAttribute('aria-label', 'Open samples');
  }, []);
  // The fixed heights and wide gaps make room for popups that are open at all times, as absolutely
  // placed boxes take no space of their own. In rows aligned to flex-start the button sits at the
  // top with the free space under it, in those aligned to flex-end it sits at the bottom with the
  // space above. Changing a height or gap can make neighbouring samples cover each other.
  return (
    <>
      <Row>
        <Popover>
          <PopoverTrigger asChild>
            <StandardButton text="Popover" />
          </PopoverTrigger>
          <PopoverContent>
            <StyledText styleName="PopoverTitle">Parameters</StyledText>
            <br />
            <Row>
              <input aria-label="Amplitude" defaultValue="2" />
              <Popover placement="right">
                <PopoverTrigger asChild>
                  <StandardButton text="More" />
                </PopoverTrigger>
                <PopoverContent>
                  <StandardButton text="Inner" />
                </PopoverContent>
              </Popover>
              <ColorDropdown text="Dropdown inside" />
            </Row>
          </PopoverContent>
        </Popover>
        <ColorDropdown text="Dropdown" />
        <span style={{ position: 'relative' }}>
          <StandardButton text="Options" onClick={() => setHasOptions(true)} />
          {hasOptions && (
            <PopoverWithOptions
              id="options-popover"
              title="Upgrade your project"
              messages={['The project moves to your projects folder.', 'Nothing in it changes.']}
              appearFrom="top right"
              showCloseButton
              onClose={() => setHasOptions(false)}
              buttons={
                <>
                  <SecondaryActionButton text="Forget" intent="destructive" />
                  <SecondaryActionButton text="Cancel" />
                  <PrimaryActionButton text="Upgrade" />
                </>
              }
            />
          )}
        </span>
        <WarningPopover placement="top">
          <PopoverTrigger asChild>
            <StandardButton icon="vki-trash" intent="destructive" text="Delete stage" />
          </PopoverTrigger>
          <WarningPopoverContent initialFocus={1}>
            <WarningPopoverBody>
              <WarningPopoverDescription>Its waveform and variables go with it.</WarningPopoverDescription>
              <WarningPopoverButtons>
                <WarningPopoverButton>Delete</WarningPopoverButton>
                <WarningPopoverButton>Cancel</WarningPopoverButton>
              </WarningPopoverButtons>
            </WarningPopoverBody>
          </WarningPopoverContent>
        </WarningPopover>
        <InlineHelp title="View help on stages">
          <InLineHelpPopoverTitle>Stages</InLineHelpPopoverTitle>
          <InLineHelpTitle>Ramp</InLineHelpTitle>
          <InLineHelpText>Rises from the first value to the last.</InLineHelpText>
          <InLineHelpTitle>Pulse</InLineHelpTitle>
          <InLineHelpText>Repeats a short change.</InLineHelpText>
        </InlineHelp>
        <InlineTip intent="warning" title="Output 1" tooltip="Alerts of the outputs">
          The output is warm.
        </InlineTip>
        <WarningTooltip titleText="Invalid value" messageContent="Enter a number from 1 to 500." />
      </Row>

      <Row style={{ gap: 200, height: 100, alignItems: 'flex-start', paddingLeft: 20 }}>
        <Anchored from="top left" />
        <Anchored from="top left" small />
        <Anchored from="top right" />
      </Row>
      <Row style={{ gap: 130, height: 100, alignItems: 'flex-end', paddingLeft: 90 }}>
        <Anchored from="bottom" />
        <Anchored from="bottom left" small />
      </Row>

      <Row style={{ gap: 190, height: 100, alignItems: 'flex-start', paddingLeft: 60 }}>
        <Dialog intent="standard" />
        <Dialog intent="info" title="Help" />
      </Row>
      <Row style={{ gap: 190, height: 110, alignItems: 'flex-start', paddingLeft: 60 }}>
        <Dialog intent="warning" title="Output 1" />
        <Dialog intent="error" title="Outputs" />
      </Row>

      <Row style={{ gap: 220, height: 90, alignItems: 'flex-end', paddingLeft: 80 }}>
        <Tooltip control={{ controlled: true, open: true }}>
          <TooltipTrigger asChild>
            <StandardButton text="Scale" />
          </TooltipTrigger>
          <TooltipContent>Scale: double click to autoscale</TooltipContent>
        </Tooltip>
        <WarningTooltip
          control={{ controlled: true, open: true }}
          titleText="Invalid value"
          messageContent={['Enter a number from 1 to 500.', 'Or leave it empty.']}
        />
      </Row>
    </>
  );
}
