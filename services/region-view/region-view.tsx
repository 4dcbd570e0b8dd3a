/** The properties of the active region. */
import { kAllSignalsText } from 'libs/chart-dataset/signal-set';
import { convertToUITag, offerTags } from 'libs/chart-dataset/tags';
import { Row, RowInlineValues, RowLabel, Rows, RowValue, TopRowLabel } from 'libs/components/forms/form-rows';
import { InlineWarning } from 'libs/components/inline-warning';
import { StandardButton } from 'libs/components/standard-buttons';
import { ReadOnlyTagsList, Tags } from 'libs/components/tags/tags';
import { Text } from 'libs/components/text/text';
import TimeInput from 'libs/components/time-input';
import { localise } from 'libs/localisation/localise';
import { PreviewInRoom } from 'libs/varn-data-preview/preview-in-room';
import { HelpContent, hoverHelp } from 'libs/varn-help/index';
import { ShowSubPropertiesButton } from 'libs/varn-properties/components/show-sub-properties-button';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import { RegionTypePicker } from 'libs/varn-regions/region-type-utilities';
import { kNewType, kNoType } from 'libs/varn-regions/regions-interfaces';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { SubjectElems } from 'services/device-recording/subject-elements';
import { kRegionTypePropertiesId } from 'services/regions-view/regions-view-interfaces';
import type { RegionPropertiesModel } from './region-properties-model';
import { SignalsEditButton } from './signals-edit-button';
import { withActiveRegion } from './with-active-region';

/**
 * The panel checks once that there is a region and hands it down, so the rows need not deal with
 * an undefined one.
 */
interface RowProps {
  model: RegionPropertiesModel;
  region: ReadonlyRegion;
}

export const jumpToRegionText = localise('region-view.jump', 'Go to region');
/**
 * Explains both the disabled time fields and the disabled Remove button, which share one
 * condition: the region has no `editable`.
 */
const kGeneratedText = localise('region-view.generated', 'This region was made by a generator and cannot be changed');

const kNoSignals = localise('region-view.signals.none', 'No signals selected.');

/**
 * `PreviewInRoom` gets callbacks instead of a finished chart: `createPreview` puts the chart into
 * `model.preview`, from where this observer passes it on, and `disposePreview` releases it. The
 * model finds the region by id, so the chart follows its edges even when the region is replaced by
 * another object with that id.
 */
const RegionPanel = observer(function RegionPanel({ model }: { model: RegionPropertiesModel }) {
  const { region } = model;
  // The region may be deleted while its panel is open; the lookup in the model then finds nothing.
  if (!region) return null;
  return (
    <Panel aria-label="Region">
      <RegionTypeOverview model={model} region={region} />
      <RegionSignalsOverview region={region} />
      <TimeFields model={model} region={region} />
      <TagsRow model={model} region={region} />
      <PreviewInRoom
        signals={region.signalSet.signals}
        preview={model.preview}
        create={() => model.createPreview()}
        dispose={() => model.disposePreview()}
      />
      <Controls model={model} region={region} />
    </Panel>
  );
});

export const RegionView = withActiveRegion(RegionPanel);

/**
 * Two notions of the type meet here: `type` is what the region has, `shownTypeId` what the picker
 * shows. While a new type is being named they differ: the region may still be 'Baseline' when the
 * picker already is a field for the name.
 */
const RegionTypeOverview = observer(function RegionTypeOverview({ model, region }: RowProps) {
  const { type } = region;
  // The model gives undefined when its region is gone, and the picker then shows no type.
  const { shownTypeId = kNoType } = model;
  // The button to the panel of the type needs a settled type. It is hidden for a region without
  // one and while a name is being typed, when `type` may still be the former one. Leaving the name
  // field ends the naming, which brings the button back for a region that has a type.
  return (
    <Row>
      <RowLabel as="span">Type:</RowLabel>
      <RowValue>
        <RegionTypePicker
          selected={{ id: shownTypeId, type }}
          types={model.regionAccess.prototypes.types}
          disabled={!region.editable}
          autoFocus={false}
          onSelected={id => model.onTypeIdSelected(id)}
          onCommitted={name => model.onTypeNameInputCommitted(name)}
          onBlur={() => model.onTypeNameInputBlur()}
        />
      </RowValue>
      {type !== kNoType && shownTypeId !== kNewType && (
        <ShowSubPropertiesButton
          container={model.container}
          metadata={region}
          viewModelId={kRegionTypePropertiesId}
          visible
          hoverText={`Edit ${type}`}
          ariaLabel="Edit region type properties"
          disabled={!region.editable}
        />
      )}
    </Row>
  );
});

const signalsHelp = (
  <HelpContent
    title="Assign signals to the region"
    content={[
      {
        icon: 'click',
        content: localise(
          'region-view.signals.dropdown.help.click.content',
          'Click the edit button to add or remove signals.',
        ),
      },
    ]}
  />
);

/**
 * Shows one of three things: the text for all signals, the chosen signals, or a warning when none
 * is chosen, so that an empty choice does not look like a blank row.
 */
const RegionSignalsOverview = observer(function RegionSignalsOverview({ region }: Pick<RowProps, 'region'>) {
  const { isAll, signals } = region.signalSet;
  // Chosen signals may wrap to several lines, so label and row are then aligned to the top. The
  // single text for all signals does not need this.
  const Label = isAll ? RowLabel : TopRowLabel;
  return (
    <Row topAlign={!isAll}>
      <Label as="span">{localise('region-view.signals.signalsHeader', 'Signals:')}</Label>
      <Signals {...hoverHelp(signalsHelp)}>
        {isAll && <Text>{kAllSignalsText}</Text>}
        {!isAll && signals.length > 0 && <SubjectElems subjectSignals={signals} />}
        {!isAll && signals.length === 0 && <InlineWarning showWarning title="" messages={[kNoSignals]} iconSize={16} />}
      </Signals>
      <SignalsEditButton region={region} />
    </Row>
  );
});

const timeInputHelp = (
  <HelpContent
    title={localise('region-view.time.help.title', 'Set the time of the region')}
    content={[
      {
        icon: 'click',
        content: localise('region-view.time.help.click', 'Click a digit, then type or press the arrows.'),
      },
    ]}
  />
);

/**
 * The fields show the times of the region itself, while validity and messages come from the model,
 * which remembers a refused time. A refused entry therefore changes the error but not
 * `valueInSeconds`.
 */
const TimeFields = observer(function TimeFields({ model, region }: RowProps) {
  const { leftTickPos, rightTickPos } = region;
  // The model compares this result by structure, so one that is equal to the last does not cause
  // another render.
  const { start, end } = model.timeInputsValidity;
  // Disabling the fields matches the model, whose setters do nothing for a region without
  // `editable`.
  const isFixed = !region.editable;
  // The blocks are counted from 0 in the data and from 1 on the screen: index 1 reads "Block 2".
  // The length has a row only when both edges lie in one block, because it is set by adding
  // seconds to the start within that block.
  return (
    <Rows {...hoverHelp(timeInputHelp)} title={isFixed ? kGeneratedText : undefined}>
      <TimeRow>
        <RowLabel as="span">Start:</RowLabel>
        <TimeAndBlock>
          <TimeInput
            ariaLabel="Start"
            disabled={isFixed}
            valueInSeconds={region.leftSecondsFromStartOfBlock}
            isValid={start.valid}
            error={start.message}
            onChange={seconds => {
              // Set first, then read: the setter either accepts the time or keeps it as refused,
              // and the message tells which. For a region from 0.5 s to 1.5 s a start of 1.6 s
              // gives "Start time must be before the end time" at once, without waiting for a
              // render.
              model.setStartTime(seconds);
              return model.timeInputsValidity.start.message;
            }}
          />
          <Block>Block {leftTickPos.blockIndex + 1}</Block>
        </TimeAndBlock>
      </TimeRow>
      <TimeRow>
        <RowLabel as="span">End:</RowLabel>
        <TimeAndBlock>
          <TimeInput
            ariaLabel="End"
            disabled={isFixed}
            valueInSeconds={region.rightSecondsFromStartOfBlock}
            isValid={end.valid}
            error={end.message}
            onChange={seconds => {
              // The seconds count from the start of the end's own block, which may be a later one
              // than that of the start.
              model.setEndTime(seconds);
              return model.timeInputsValidity.end.message;
            }}
          />
          <Block>Block {rightTickPos.blockIndex + 1}</Block>
        </TimeAndBlock>
      </TimeRow>
      {leftTickPos.blockIndex === rightTickPos.blockIndex && (
        <TimeRow>
          <RowLabel as="span">Length:</RowLabel>
          <TimeInput
            ariaLabel="Length"
            disabled={isFixed}
            valueInSeconds={region.lengthSecs}
            isValid={end.valid}
            error={end.message}
            onChange={seconds => {
              // A length is set by moving the end, which is why this field shows the validity of
              // the end. With a start at 0.5 s, a length of 0.25 s asks for an end at 0.75 s. The
              // present length is not passed on as a change.
              model.setLength(seconds);
              return model.timeInputsValidity.end.message;
            }}
          />
        </TimeRow>
      )}
    </Rows>
  );
});

const TagsRow = observer(function TagsRow({ model, region }: RowProps) {
  // Deleting works by position: the model looks the index up in `region.tags`. The list must
  // therefore keep the region's order, as a sorted or filtered one would delete another tag than
  // the one clicked.
  const tags = region.tags.map((tag, index) => convertToUITag(tag, String(index)));
  // The suggestions are passed as a function, so the tags of the recordings are gathered when the
  // control asks for them and not on each render.
  return (
    <Row topAlign>
      <TopRowLabel as="span">Tags:</TopRowLabel>
      {region.editable ? (
        <Tags
          tags={tags}
          suggestedTags={() => offerTags(model.tagSuggestions)}
          allowNew
          createTags
          placeholder="Add tags describing the region"
          onAdd={tag => model.onAddTag(tag)}
          onDelete={index => model.onDeleteTag(index)}
        />
      ) : (
        <ReadOnlyTagsList tags={tags} />
      )}
    </Row>
  );
});

/**
 * Copy, Export and the jump only read the region and stay available for a generated one; Remove
 * needs it to be editable. This is not an observer and renders anew with the panel above.
 */
const Controls = ({ model, region }: RowProps) => (
  <Buttons>
    <ButtonGroup>
      <StandardButton
        size="small"
        text="Copy"
        title="Copy region data"
        aria-label="Copy region data"
        icon="vki-copy"
        onClick={() => model.onCopyRegion()}
      />
      <StandardButton
        size="small"
        text="Export"
        title="Export region data"
        aria-label="Export region data"
        icon="vki-export-generic"
        onClick={() => model.onExportRegion()}
      />
    </ButtonGroup>
    <ButtonGroup>
      <StandardButton
        size="small"
        text={jumpToRegionText}
        title={jumpToRegionText}
        aria-label={jumpToRegionText}
        icon="vki-jump-arrow"
        onClick={() => model.onJumpToRegion()}
      />
      <StandardButton
        size="small"
        text="Remove"
        title="Remove region"
        aria-label="Remove region"
        icon="vki-trash"
        intent="destructive"
        disabled={!region.editable}
        disabledReason={kGeneratedText}
        onClick={() => model.onDeleteRegion()}
      />
    </ButtonGroup>
  </Buttons>
);

const Panel = styled(Rows).attrs({ role: 'region' })`
  flex: 1;
`;

/**
 * `min-width: 0` lets this box get narrower than its content, so that many signals wrap instead of
 * pushing the edit button out of the row.
 */
const Signals = styled.div`
  display: flex;
  flex: 1;
  flex-wrap: wrap;
  align-items: center;
  gap: 4px 0;
  min-width: 0;
  min-height: 26px;
`;

/** Times don't get narrower: without room beside its label a time goes below it, and the block below the time. */
const TimeRow = styled(Row)`
  flex-wrap: wrap;

  & > :last-child {
    flex-basis: auto;
  }
`;

/**
 * The time is the first child here and keeps its own width, so the block's number moves to the
 * next line when the two do not fit side by side.
 */
const TimeAndBlock = styled(RowInlineValues)`
  flex-wrap: wrap;

  & > :first-child {
    flex-basis: auto;
  }
`;

const Block = styled.span`
  color: ${({ theme }) => theme.textColor(2)};
`;

/** Small, so that they stand in one line and in view also on a low screen. In a narrower panel the second group goes below the first. */
const Buttons = styled.div`
  display: flex;
  flex: none;
  flex-wrap: wrap;
  gap: 4px;
`;

/**
 * The automatic margin takes up the free room and puts the last group at the right edge, whether
 * it shares the line with the first or has one to itself.
 */
const ButtonGroup = styled.div`
  display: flex;
  gap: 4px;

  &:last-child {
    margin-left: auto;
  }
`;
