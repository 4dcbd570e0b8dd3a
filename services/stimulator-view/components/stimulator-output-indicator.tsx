/** One output of a device as an icon: its kind, its number, whose it is, and whether all is well with it. */
import { TOutputType } from 'engine/protocol/enums';
import { Glyph } from 'libs/components/glyph';
import { Text } from 'libs/components/text/text';
import { getAlertMessagesForOutputs } from 'libs/device-manager/device-output-alerts';
import type { DeviceProxy } from 'libs/device-manager/device-proxy';
import { kCommonTxtOn } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import styled, { useTheme } from 'libs/varn-styled-components';
import type { OutputProxyInfo } from 'libs/zorbel-sys/zorbel-types';
import { observer } from 'mobx-react-lite';

/**
 * Both "otherProtocol" and "incompatible" are drawn as forbidden: half transparent with a badge on
 * top. Everything but "unassigned" counts as selected for the border.
 */
export type AssignmentStatus = 'thisProtocol' | 'incompatible' | 'otherProtocol' | 'unassigned';

/**
 * The keys double as the kinds that kindOf may return, so a new kind needs its icon here before it
 * compiles.
 */
const kOutputIconIDs = {
  DAC: 'vki-stimulator-output-DAC',
  Iso: 'vki-stimulator-output-Iso',
  RStim: 'vki-stimulator-output-RStim',
};
const kOutputIconSize = 25;

/**
 * Iso is the fallback for each type that is neither the recording unit's nor RSSv1. The constant
 * used here is declared further down, which works because the function first runs after the module
 * has loaded.
 */
function kindOf({ lastUsedPhysicalOutputDescriptor: { type } }: ShownOutput): keyof typeof kOutputIconIDs {
  if (type === kRecordingUnitOutput) return 'DAC';
  return type === TOutputType.RSSv1 ? 'RStim' : 'Iso';
}
/** The recording unit's own. */
export const kRecordingUnitOutput = 0;

/**
 * Asks for just the index and the type, with the type as a plain number, so that an output can be
 * drawn from a small literal object as well as from a full proxy.
 */
export type ShownOutput = Pick<OutputProxyInfo, 'outputIndex'> & {
  readonly lastUsedPhysicalOutputDescriptor: { readonly type: number };
};

interface OutputIndicatorProps {
  output: ShownOutput;
  assignmentStatus: AssignmentStatus;
  showBorder?: boolean;
  /** Isolated stimulators have no number. */
  showIndexIfPossible?: boolean;
  /** Its alerts about the output are shown. */
  deviceProxy?: DeviceProxy | undefined;
  /**
   * Has no effect on the colour when there are alerts, since these take precedence.
   */
  showWarning?: boolean;
  /**
   * Used as a CSS background. Without it the LED's row is not rendered.
   */
  LEDColor?: string;
  /** Says that the output is on. */
  hoverText?: boolean;
  /**
   * Ignored when hoverText is set.
   */
  title?: string;
}

export const OutputIndicator = observer(function OutputIndicator({
  output,
  assignmentStatus,
  showBorder = false,
  showIndexIfPossible,
  deviceProxy,
  showWarning,
  LEDColor,
  hoverText,
  title,
}: OutputIndicatorProps) {
  const theme = useTheme();
  const kind = kindOf(output);
  // Indices start at 0 and the numbers shown to the user at 1, so outputIndex 0 is output 1.
  const number = output.outputIndex + 1;
  const alerts = (deviceProxy && getAlertMessagesForOutputs(deviceProxy, [output.outputIndex])) ?? [];
  // An alert of whatever level turns the icon to the danger colour, but only the messages of level
  // "error" reach the tooltip. An output can thus be red with no message to explain it.
  const health = alerts.length > 0 ? 'danger' : showWarning ? 'warning' : 'success';
  // Missing entries are filtered out before joining, and an empty result becomes undefined so that
  // no title attribute is set.
  const lines = [
    hoverText
      ? localise('stimulator-device-indicators.OutputIndicator.title', 'Output ${0}: ${1}', number, kCommonTxtOn)
      : title,
    ...alerts.filter(({ level }) => level === 'error').map(({ message }) => message),
  ];
  const isForbidden = assignmentStatus === 'otherProtocol' || assignmentStatus === 'incompatible';
  return (
    <Frame
      className="stim-output-indicator-container"
      title={lines.filter(Boolean).join('\n') || undefined}
      data-bordered={showBorder}
      data-selected={assignmentStatus !== 'unassigned'}
    >
      {showIndexIfPossible && kind !== 'Iso' && (
        <Row className="stim-output-indicator-row">
          <Text relativeSize={-2} weight="semibold">
            {number}
          </Text>
        </Row>
      )}
      <Row className="stim-output-indicator-row">
        <Glyph
          iconId={kOutputIconIDs[kind]}
          style={{ color: theme.otherColor(health), fontSize: kOutputIconSize, opacity: isForbidden ? 0.5 : 1 }}
        />
        {isForbidden && (
          <Badge>
            <Glyph
              iconId="vki-forbidden"
              style={{ color: theme.otherColor('danger'), fontSize: kOutputIconSize - 10 }}
            />
          </Badge>
        )}
      </Row>
      {LEDColor && (
        <Row className="stim-output-indicator-row">
          <LED className="stim-output-indicator-LED" style={{ background: LEDColor }} />
        </Row>
      )}
    </Frame>
  );
});

/**
 * Only draws the state. It has no handler, so the element around it must take the click.
 */
export function OutputIndicatorCheckbox({ isSelected }: { isSelected: boolean }) {
  const theme = useTheme();
  return (
    <Glyph
      iconId={isSelected ? 'vki-checkbox-inverse-on' : 'vki-checkbox-inverse-off'}
      style={{ fontSize: 15, color: isSelected ? theme.otherColor('accent') : theme.uiColor(6) }}
    />
  );
}

/**
 * The border is there from the start but transparent, so showing it does not shift the layout. The
 * accent colour needs both attributes: a selected output without showBorder looks the same as an
 * unselected one. The three rows are for number, icon and LED.
 */
const Frame = styled.span`
  display: inline-grid;
  grid-template-rows: repeat(3, auto);
  align-content: center;
  padding: 2px;
  border: 1px solid transparent;
  border-radius: 4px;

  &[data-bordered='true'] {
    border-color: ${({ theme }) => theme.uiColor(3)};
    background: ${({ theme }) => theme.backgroundColor(0)};
  }
  &[data-bordered='true'][data-selected='true'] {
    border-color: ${({ theme }) => theme.otherColor('accent')};
  }
`;

/**
 * Its relative position is what Badge is laid over.
 */
const Row = styled.span`
  position: relative;
  display: flex;
  justify-content: center;
`;

/**
 * Covers the whole row and centres the forbidden sign on the icon. At 25 - 10 = 15 the sign leaves
 * the icon's edges visible.
 */
const Badge = styled.span`
  position: absolute;
  inset: 0;
  display: flex;
  align-items: center;
  justify-content: center;
`;

const LED = styled.span`
  box-sizing: border-box;
  width: 17px;
  height: 7px;
  border: 1px inset ${({ theme }) => theme.uiColor(3)};
  border-radius: 3px;
`;
