/*
 * Adds a row to the properties of a recording in which the number of channels can be typed,
 * lowered or raised by one. The outer component finds the chart view and passes it on, so the row
 * can rely on having one. The row derives a count and two blocking states from the view, a
 * maximised channel and a part of the recording, and these decide what is enabled and which reason
 * is given. Changes go to the channel descriptors, and the row, being an observer, shows the count
 * that results.
 */
import {
  ControlRow,
  ControlRowBetweenGroupSpacer,
  ControlRowBetweenItemSpacer,
  ControlRowFlexibleSpacer,
} from 'libs/components/control-row';
import { Row, RowLabel } from 'libs/components/forms/form-rows';
import { InputWithButton } from 'libs/components/input-with-button';
import { StandardButton } from 'libs/components/standard-buttons';
import { localise } from 'libs/localisation/localise';
import { HelpContent, hoverHelp } from 'libs/varn-help';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { RecordingPropertiesView } from 'services/device-recording/recording-properties-view';
import type { ChartViewImpl } from '../chart-view-impl';
import {
  type ChartPropertiesModel,
  kChannelLimitMax,
  kChannelLimitRequireConfirmation,
  validateValues,
} from './chart-properties-model';

/** Nothing while the chart is hidden. */
export const ChartProperties = observer(function ChartProperties({ model }: { model: ChartPropertiesModel }) {
  // Asks the access function and not the model's chartView getter, which would throw while there
  // is no view.
  const chartView = model.chartViewAccess();
  if (!chartView) return null;
  return (
    <RecordingPropertiesView model={model}>
      <ChannelsRow chartView={chartView} />
    </RecordingPropertiesView>
  );
});

/**
 * Returns props that are spread onto the element which is to show the help.
 */
const help = (title: string, content: string) => hoverHelp(<HelpContent title={title} content={[{ content }]} />);

const kMaximisedHelp = help('Maximised channel', 'Restore the channel heights to change the number of channels.');
/**
 * Used for the hover help and as the reason on both disabled controls, so that they agree.
 */
const kPartReason = localise(
  'chart-properties.part-reason',
  'Show the whole recording to add channels. An empty one cannot be seen in a part of it.',
);
const kPartHelp = help(localise('chart-properties.part', 'Part of a recording'), kPartReason);
const kRemoveHelp = help('Remove channel', 'Removes the last channel from the chart. Its signals keep their data.');
const kAddHelp = help('Add channel', 'Adds an empty channel at the end of the chart.');

const ChannelsRow = observer(function ChannelsRow({ chartView }: { chartView: ChartViewImpl }) {
  const { main, channelDescriptors } = chartView;
  // Those that are shown: what the user does not see must not change.
  const count = main.lanes.length;
  // Undefined means that no channel is maximised; a maximised one blocks the field and both
  // buttons.
  const isMaximised = main.layoutInteractivity.channelAtMaximumHeight !== undefined;
  // Only an explicit false counts as a part. While the view is missing, the recording is treated
  // as shown whole, and adding stays possible.
  const isPart = main.view?.showsAddedLanes === false;
  // Removes the last lane on show, which need not be the last channel of the recording. With eight
  // channels of which the first four are shown, it is the one at index 3 and not at index 7.
  const removeLast = () => {
    // Without lanes there is no descriptor, and nothing is removed.
    const last = main.lanes.at(-1)?.descriptor;
    // The index is looked up among all descriptors, because a position among the shown lanes may
    // differ from it.
    if (last) void channelDescriptors.uaRemoveAt(last, channelDescriptors.all.indexOf(last));
  };
  // Where both states hold, the help for a maximised channel wins, as it is spread last. A part
  // blocks the field and adding but not removal, since the channel to be removed is in sight.
  // Removal stops at one shown channel, even if the recording has others that are hidden. Typing
  // exactly the confirmation limit is applied without a question; only a larger number asks first.
  return (
    <Row {...(isPart && kPartHelp)} {...(isMaximised && kMaximisedHelp)}>
      <RowLabel as="span">Channels</RowLabel>
      <ControlRow style={{ flexWrap: 'wrap', rowGap: 4 }}>
        <NumberPlace>
          <InputWithButton
            ariaLabel="Channels"
            placeholder={`1 - ${kChannelLimitMax}`}
            value={String(count)}
            validator={validateValues}
            disabled={isMaximised || isPart}
            applyButtonDisabledReason={
              isPart ? kPartReason : 'Invalid number of channels or you are in maximized channel height mode.'
            }
            confirmationCondition={text => Number(text) > kChannelLimitRequireConfirmation}
            confirmationMsg={localise(
              'chart-properties.InputWithButton.confirmationMessage',
              'Are you sure you want to set more than ${0} channels?',
              kChannelLimitRequireConfirmation,
            )}
            valueWasApplied={text => channelDescriptors.uaSetNumberOfChannels(Number(text))}
          />
        </NumberPlace>
        <ControlRowBetweenGroupSpacer />
        <StandardButton
          {...kRemoveHelp}
          size="small"
          icon="vki-remove"
          title={localise(
            'chart-properties.StandardButton.remove-channel-button-title',
            'Remove the last channel from the Chart View',
          )}
          aria-label="Remove the last channel"
          disabled={count <= 1 || isMaximised}
          disabledReason={localise(
            'chart-properties.StandardButton.remove-channel-button-disabled-reason',
            'You must have at least one channel in your recording or you are in maximized channel height mode.',
          )}
          onClick={removeLast}
        />
        <ControlRowBetweenItemSpacer />
        <StandardButton
          {...kAddHelp}
          size="small"
          icon="vki-add"
          title={localise(
            'chart-properties.StandardButton.add-channel-button-title',
            'Add a new channel to the Chart View',
          )}
          aria-label="Add a new channel"
          disabled={count >= kChannelLimitMax || isMaximised || isPart}
          disabledReason={
            isPart
              ? kPartReason
              : localise(
                  'chart-properties.StandardButton.add-channel-button-disabled-reason',
                  'You have placed too many channels in your recording or you are in maximized channel height mode.',
                )
          }
          onClick={() => void channelDescriptors.uaAdd()}
        />
        <ControlRowFlexibleSpacer />
      </ControlRow>
    </Row>
  );
});

/**
 * Keeps the field at its width in a row that may wrap, so that narrow panels move the buttons to a
 * new line and do not squeeze the number.
 */
const NumberPlace = styled.div`
  display: flex;
  flex: none;
  width: 140px;
`;
