/*
 * Draws the two popups, one saving a calculation to the library and one exporting it to a file,
 * around a shared form. The fields write each change to the model, which gives back the adjusted
 * name and any error or warning. The form runs the commit it was handed, by button or by Enter,
 * unless the model blocks it. Whether a popup shows is up to the model as well, so these
 * components keep no state of their own.
 */
import { PrimaryActionButton } from 'libs/components/action-buttons';
import { Row, RowLabel, Rows, RowValue } from 'libs/components/forms/form-rows';
import { Glyph } from 'libs/components/glyph';
import { withPopup } from 'libs/components/hoc/with-popup';
import { Input } from 'libs/components/input';
import { onEnter } from 'libs/components/on-enter';
import { StyledPopupContent } from 'libs/components/popup-content';
import { StandardButton } from 'libs/components/standard-buttons';
import { StyledText } from 'libs/components/text/styled-text';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import type { ExportCalcPopupModel, SaveCalcPopupModel } from './save-export-popup-models';

/**
 * Shared by both popups. The constant assertion keeps the literal types, where appearFrom would
 * otherwise widen to any string.
 */
const kPlace = {
  appearFrom: 'bottom left',
  hasArrow: true,
  expectedWidth: 360,
  expectedHeight: 250,
  offsetX: 50,
} as const;

interface FormProps {
  /**
   * Either model will do, because the form reads just what their common base offers.
   */
  model: SaveCalcPopupModel | ExportCalcPopupModel;
  /**
   * Has to equal the headingId given to the popup around the form, since the title element carries
   * it as its id.
   */
  headingId: string;
  heading: string;
  /** Of the button that does it, as Enter does in the fields. */
  text: string;
  title: string;
  /**
   * Called when nothing blocks it, so it need not check the name again.
   */
  commit(): void;
  /**
   * Placed between the description and the button.
   */
  children?: ReactNode;
}

const Form = observer(function Form({ model, headingId, heading, text, title, commit, children }: FormProps) {
  const { shownName, description, anyError, anyWarning, blockOnEmptyName } = model;
  // One condition for both ways in. An empty name blocks without a message, while an error blocks
  // and is shown.
  const isBlocked = anyError !== undefined || blockOnEmptyName;
  // Enter does not pass through the button, so its disabled state would not stop it; the check has
  // to be repeated here.
  const onKeyDown = onEnter(() => {
    if (!isBlocked) commit();
  });
  return (
    <Content>
      <Rows>
        <StyledText styleName="PopoverTitle" id={headingId}>
          {heading}
        </StyledText>
        <Row>
          <RowLabel as="span">Name</RowLabel>
          <RowValue>
            <Input
              autoFocus
              aria-label="Name"
              placeholder="Enter a unique name for this calculation"
              value={shownName}
              onChange={event => model.updateName(event.target.value)}
              onKeyDown={onKeyDown}
            />
          </RowValue>
        </Row>
        {anyError ? (
          <Message role="alert">
            <span role="img" aria-label="name-clash-warning">
              <Glyph iconId="vki-warning" />
            </span>
            {anyError}
          </Message>
        ) : (
          anyWarning && (
            <Message role="status">
              <span role="img" aria-label="name-chars-warning">
                <Glyph iconId="vki-info" />
              </span>
              {anyWarning}
            </Message>
          )
        )}
        <Row>
          <RowLabel as="span">Description</RowLabel>
          <RowValue>
            <Input
              aria-label="Description"
              value={description}
              onChange={event => model.updateDescription(event.target.value)}
              onKeyDown={onKeyDown}
            />
          </RowValue>
        </Row>
        {children}
        <Buttons>
          <PrimaryActionButton
            text={text}
            title={title}
            disabled={isBlocked}
            disabledReason={blockOnEmptyName ? 'it has no name yet' : anyError}
            onClick={commit}
          />
        </Buttons>
      </Rows>
    </Content>
  );
});

const SaveCalcPopupContent = observer(function SaveCalcPopupContent({ model }: { model: SaveCalcPopupModel }) {
  return (
    <Form
      model={model}
      headingId="save-calculation"
      heading="Save calculation for re-use"
      text="Save to library"
      title="Save this calculation for re-use"
      commit={model.save}
    />
  );
});

const ExportCalcPopupContent = observer(function ExportCalcPopupContent({ model }: { model: ExportCalcPopupModel }) {
  // Read inside an observer, so the hints and the outcome of an export appear as soon as the model
  // changes, while the popup stays open.
  const { dependentCustomCalculations: used, considerUsingParameters, exportedFileName, failure } = model;
  return (
    <Form
      model={model}
      headingId="export-calculation"
      heading="Export calculation to a file"
      text="Export..."
      title="Choose the file to write"
      commit={() => void model.export()}
    >
      {used.length > 0 && (
        <Hint>The file will also hold the saved calculations used: {used.map(({ name }) => name).join(', ')}</Hint>
      )}
      {considerUsingParameters && (
        <Hint>
          Values typed into functions are fixed in the file. Those of parameters can be changed wherever it is used.
        </Hint>
      )}
      {exportedFileName && (
        <Row>
          <RowValue>Exported to {exportedFileName}</RowValue>
          <StandardButton text="Show in folder" onClick={() => model.showExportedFileInFolder()} />
        </Row>
      )}
      {failure && <Message role="alert">The calculation was not exported: {failure}</Message>}
    </Form>
  );
});

/**
 * Wrapped once, when the module loads. Done during rendering, this would give a new component type
 * each time, and React would mount the fields anew and lose the focus.
 */
const SavePopup = withPopup()(SaveCalcPopupContent);
const ExportPopup = withPopup()(ExportCalcPopupContent);

/**
 * Reads showing here, outside the content, so that opening and closing renders this wrapper. The
 * close method is bound and can be handed over as it is.
 */
export const SaveCalcPopup = observer(({ model }: { model: SaveCalcPopupModel }) => (
  <SavePopup
    {...kPlace}
    popupId="save calc popup"
    headingId="save-calculation"
    show={model.showing}
    close={{ onClose: model.close, button: true }}
    model={model}
  />
));

/**
 * Closing goes through the export model's own close, which also clears the name and the last
 * result.
 */
export const ExportCalcPopup = observer(({ model }: { model: ExportCalcPopupModel }) => (
  <ExportPopup
    {...kPlace}
    popupId="export calc popup"
    headingId="export-calculation"
    show={model.showing}
    close={{ onClose: model.close, button: true }}
    model={model}
  />
));

/**
 * The same width as expectedWidth in kPlace; change the two together.
 */
const Content = styled(StyledPopupContent)`
  width: 360px;
`;

const Buttons = styled.div`
  display: flex;
  justify-content: flex-end;
`;

/**
 * Used for errors, for the hint about replaced characters and for a failed export; the role given
 * at each use tells them apart.
 */
const Message = styled.div`
  display: flex;
  align-items: center;
  gap: 6px;
  color: ${({ theme }) => theme.warning};
`;

const Hint = styled.div`
  color: ${({ theme }) => theme.textColor(2)};
`;
