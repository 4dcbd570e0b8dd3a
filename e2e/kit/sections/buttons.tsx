/*
 * Lays out button components for the kit's page, first as a table of states and then in loose
 * rows. StatesTable calls each draw function six times, and what it passes decides the look: an
 * empty object for rest and the three forced states, then isToggledOn, then disabled. The rows
 * below the table add intents, sizes, spinners, joined segments and a label too long for its
 * width. Nothing here holds state or handles clicks.
 */
import { PrimaryActionButton, SecondaryActionButton } from 'libs/components/action-buttons';
import { CloseButton } from 'libs/components/close-button';
import { InlineICONButton } from 'libs/components/inline-icon-button';
import {
  BorderlessButton,
  DropdownButton,
  OutlinedButton,
  SegmentControlButton,
  StandardButton,
} from 'libs/components/standard-buttons';
import { Row, StatesTable } from '../parts';

export const title = 'Buttons';

/**
 * The first entry of each table row also goes into the React keys of its cells, so the names have
 * to stay distinct within the table.
 */
export default function Buttons() {
  // Draw functions that spread the state receive whatever a column sets. Those that pick out
  // disabled drop isToggledOn, so Primary, Secondary and Close get the same props under On as at
  // Rest. In the Dropdown row style follows the spread, so the minimum width holds in each state.
  return (
    <>
      <StatesTable
        rows={[
          ['Standard', state => <StandardButton text="Scale" icon="vki-refresh" {...state} />],
          ['Outlined', state => <OutlinedButton text="Scale" icon="vki-refresh" {...state} />],
          ['Borderless', state => <BorderlessButton text="Scale" icon="vki-refresh" {...state} />],
          ['Dropdown', state => <DropdownButton text="1 kHz" {...state} style={{ minWidth: 70 }} />],
          ['Primary', ({ disabled }) => <PrimaryActionButton text="New" disabled={disabled} />],
          ['Secondary', ({ disabled }) => <SecondaryActionButton text="Open..." disabled={disabled} />],
          ['Inline icon', state => <InlineICONButton icon="vki-propspanel-outline" title="Properties" {...state} />],
          ['Toolbar', state => <BorderlessButton size="toolbar" icon="vki-datawave-1" title="Chart" {...state} />],
          ['Close', ({ disabled }) => <CloseButton disabled={disabled} />],
        ]}
      />
      <br />
      <Row>
        <StandardButton intent="info" icon="vki-edit" text="Edit" />
        <StandardButton intent="success" icon="vki-tick" text="Apply" />
        <StandardButton intent="destructive" icon="vki-trash" text="Remove" />
        <OutlinedButton intent="info" icon="vki-edit" text="Edit" />
        <OutlinedButton intent="destructive" icon="vki-trash" text="Remove" />
        <BorderlessButton intent="info" icon="vki-edit" text="Edit" />
        <PrimaryActionButton intent="destructive" icon="vki-trash" text="Delete Data" />
        <SecondaryActionButton intent="destructive" text="Cancel" />
      </Row>
      <Row>
        <StandardButton size="xsmall" icon="vki-add" text="xsmall" />
        <StandardButton size="small" icon="vki-add" text="small" />
        <StandardButton icon="vki-add" text="standard" />
        <StandardButton size="large" icon="vki-add" text="large" />
        <StandardButton showSpinner text="Searching" />
        <StandardButton canShowSpinner text="Search" />
        <StandardButton text="Start" disabled disabledReason="no unit is connected" />
      </Row>
      <Row>
        <span>
          <SegmentControlButton isToggledOn straightRightEdge text="Start of block" />
          <SegmentControlButton isToggledOn={false} straightLeftEdge text="Time of day" />
        </span>
        <DropdownButton text="All signals" title="Signals" />
        <StandardButton
          text="A very long label that does not fit into the room its owner has given it"
          style={{ maxWidth: 200 }}
        />
      </Row>
    </>
  );
}
