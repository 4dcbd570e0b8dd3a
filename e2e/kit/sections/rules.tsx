import { Row as FormRow, RowLabel, Rows } from 'libs/components/forms';
import { withPopup } from 'libs/components/hoc/with-popup';
import { NumberInput } from 'libs/components/number-input';
import { StyledPopupContent } from 'libs/components/popup-content';
import { kOncePerGesture } from 'libs/components/presses';
import { StandardButton } from 'libs/components/standard-buttons';
import { StringInput } from 'libs/components/string-input';
import { Tags } from 'libs/components/tags';
import type { UITag } from 'libs/components/tags/ui-tag';
import { ShowInPopupButton } from 'libs/varn-properties/components/show-in-popup-button';
import { ShowSubPropertiesButton } from 'libs/varn-properties/components/show-sub-properties-button';
import { closeTabOnDispose } from 'libs/varn-properties/models/close-tab-on-dispose';
import type { PropertiesPanelsContainer } from 'libs/varn-properties/models/panels-container';
import { withApplyCancel } from 'libs/varn-properties/models/with-apply-cancel';
import { type ReactNode, useState } from 'react';
import { Row } from '../parts';

export const title = 'What holds for every control';

const Rule = ({ says, children }: { says: string; children: ReactNode }) => (
  <>
    <p style={{ margin: '12px 0 6px' }}>{says}</p>
    {children}
  </>
);

/** Its owner has tens only, and the name can be undone. */
function Fields() {
  const [length, setLength] = useState(10);
  const [names, setNames] = useState(['Rest']);
  const [tags, setTags] = useState<UITag[]>([{ id: '0', name: 'rat', type: 'GENERAL' }]);
  return (
    <Rows>
      <FormRow>
        <RowLabel as="span">Tens</RowLabel>
        <NumberInput
          ariaLabel="Tens"
          initialValue={length}
          range={{ rangeMin: 10, rangeMax: 90 }}
          onValueChanged={(value = length) => setLength(Math.floor(value / 10) * 10)}
        />
      </FormRow>
      <FormRow>
        <RowLabel as="span">Name</RowLabel>
        <StringInput
          ariaLabel="Undoable"
          initialValue={names.at(-1)}
          onValueChanged={name => setNames([...names, name])}
        />
        <StandardButton
          text="Undo"
          onMouseDown={event => event.preventDefault()}
          onClick={() => setNames(names.slice(0, -1))}
        />
      </FormRow>
      <FormRow>
        <RowLabel as="span">Tags</RowLabel>
        <Tags
          title="Held keys"
          tags={tags}
          onAdd={({ name }) => name && setTags([...tags, { id: '', name, type: 'GENERAL' }])}
          onDelete={index => setTags(tags.toSpliced(index, 1))}
        />
      </FormRow>
    </Rows>
  );
}

const Message = withPopup()(() => (
  <StyledPopupContent>
    <div style={{ width: 160 }}>The battery is low</div>
  </StyledPopupContent>
));

function Commands() {
  const [isRunning, setIsRunning] = useState(false);
  const [hasMessage, setHasMessage] = useState(false);
  const [steps, setSteps] = useState(0);
  const [isBusy, setIsBusy] = useState(false);
  const step = () => {
    setIsBusy(true);
    setTimeout(() => {
      setSteps(count => count + 1);
      setIsBusy(false);
    }, 50);
  };
  return (
    <Row>
      <StandardButton
        {...kOncePerGesture}
        text={isRunning ? 'Stop' : 'Start'}
        aria-label="Start and stop"
        onClick={() => setIsRunning(!isRunning)}
      />
      <StandardButton text={`Step ${steps}`} aria-label={`Slow Step ${steps}`} disabled={isBusy} onClick={step} />
      <span style={{ position: 'relative' }}>
        <StandardButton text="Low battery" onClick={() => setHasMessage(true)} />
        <Message
          show={hasMessage}
          passthroughMouseEvents
          appearFrom="top left"
          expectedWidth={160}
          close={{ onClose: () => setHasMessage(false) }}
        />
      </span>
    </Row>
  );
}

class Shown {
  container: PropertiesPanelsContainer | undefined;
  onDidFirstShow(container: PropertiesPanelsContainer): void {
    this.container = container;
  }
  dispose(): void {}
}
class Edited extends Shown {
  apply(): void {}
  cancel(): void {}
  applyAsync(): Promise<void> {
    return new Promise(resolve => setTimeout(resolve, 300));
  }
}
const ShownModel = closeTabOnDispose()(Shown);
const EditedModel = withApplyCancel()(Edited);

const ShownView = ({ model }: { model: Shown }) => (
  <>
    <Tags tags={[]} title="Tags inside" placeholder="Tags inside" />
    <ShowSubPropertiesButton container={model.container} metadata={{}} viewModelId="Sampling" />
  </>
);
const EditedView = ({ model }: { model: InstanceType<typeof EditedModel> }) => (
  <StandardButton text="Apply" onClick={() => void model.applyAsync()} />
);

const Views = () => (
  <Row>
    <ShowInPopupButton
      model={{}}
      propertiesViewModelId="Lane"
      hoverText="Lane properties"
      makePropertiesViewDescriptor={(model, id = '') => ({
        viewModel: id === 'Sampling' ? new EditedModel() : new ShownModel(),
        title: id,
        model,
        viewModelId: id,
        component: id === 'Sampling' ? EditedView : ShownView,
      })}
    />
  </Row>
);

export default function Rules() {
  return (
    <>
      <Rule says="What was typed is handed over once. Then the field shows what its owner has; what is refused stays, marked, and holds nobody back. Enter and Escape give the keyboard back.">
        <Fields />
      </Rule>
      <Rule says="One gesture is one command. What opens by itself costs no press, nor does a button that is busy for a moment.">
        <Commands />
      </Rule>
      <Rule says="What opens for the user has the keyboard, and gives it back. A view ends once, and back leads to the one before.">
        <Views />
      </Rule>
    </>
  );
}
