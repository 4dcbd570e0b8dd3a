/** The dialog in which preset annotations are made, edited and deleted. Every change takes effect at once. */

import { PrimaryActionButton } from 'libs/components/action-buttons';
import { EmptyPrompt, PromptSpan } from 'libs/components/empty-prompt';
import { ModalType } from 'libs/components/hoc/modal-size';
import { withModal } from 'libs/components/hoc/with-modal';
import { ListContainer } from 'libs/components/list/components/list-row';
import { ModalFooterBar, ModalTitleBar, ModalWrapper } from 'libs/components/modal-layout';
import { kOncePerGesture } from 'libs/components/presses';
import { StandardButton } from 'libs/components/standard-buttons';
import { Text } from 'libs/components/text/text';
import { kCommonTxtContinue } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import {
  AnnotationPresetsEntryRow,
  kButtonCellsWidth,
  kColumnWidths,
  kFieldTextInset,
} from './annotation-presets-entry-row';
import { getAnnotationPresetsModel } from './annotation-presets-interfaces';
import type { AnnotationPresetsProjectModel } from './annotation-presets-project-model';

const kColumnTitles = ['', 'Color and comment text', 'Signals', 'Tags', 'Shortcut / trigger'];

interface PresetsProps {
  model: AnnotationPresetsProjectModel;
}

export function showAnnotationPresetsDialog(project: FullProject | undefined): void {
  const model = getAnnotationPresetsModel(project);
  if (!model) return;
  model.refreshInitialSignalNames();
  getAppModalAccess().setActiveModal(model, AnnotationPresetsDialog, {
    blockMouseEvents: true,
    isModal: () => true,
    showCloseButton: false,
    useStrongSneezeguard: true,
  });
}

export const AnnotationPresetsModal = observer(function AnnotationPresetsModal({ model }: PresetsProps) {
  const add = localise('annotation-presets-panel-widget-addPreset', 'Add a new annotation preset');
  const tidyUpAndCloseModal = () => {
    model.unselectAllRows();
    getAppModalAccess().dismissActiveModal();
  };
  return (
    <ModalWrapper>
      <ModalTitleBar
        iconId="vki-annotation-fill"
        title={localise('add-annotation-control.render.name', 'Preset annotations')}
        onCloseButtonClick={tidyUpAndCloseModal}
      />
      <Content
        onClick={({ target }) =>
          model.checkRowFocusStatus(target instanceof Element && target.closest('[data-preset]') !== null)
        }
      >
        <AnnotationPresetsListItem model={model} />
        <Buttons>
          <StandardButton
            {...kOncePerGesture}
            text={add}
            title={add}
            icon="vki-add"
            onClick={event => {
              event?.stopPropagation();
              model.addNewPreset();
            }}
          />
        </Buttons>
      </Content>
      <ModalFooterBar>
        <Space />
        <PrimaryActionButton text={kCommonTxtContinue} title={kCommonTxtContinue} onClick={tidyUpAndCloseModal} />
      </ModalFooterBar>
    </ModalWrapper>
  );
});

const AnnotationPresetsListItem = observer(function AnnotationPresetsListItem({ model }: PresetsProps) {
  return (
    <List>
      <Titles>
        {kColumnTitles.map((title, index) => (
          <Title key={title} style={{ flex: kColumnWidths[index] }}>
            <Text relativeSize={-2} intent="muted" leftIndent={kFieldTextInset}>
              {title}
            </Text>
          </Title>
        ))}
        <span style={{ flex: `0 0 ${kButtonCellsWidth}px` }} />
      </Titles>
      <Presets aria-label={localise('annotation-presets.list', 'Presets')}>
        {model.presetAnnotationsData.length === 0 && (
          <EmptyPrompt>
            <PromptSpan>
              {localise(
                'annotation-presets.none',
                'A preset marks what happens while you record, with one click or one key',
              )}
            </PromptSpan>
          </EmptyPrompt>
        )}
        {model.presetAnnotationsData.map((preset, index) => (
          <AnnotationPresetsEntryRow
            // biome-ignore lint/suspicious/noArrayIndexKey: a preset is known by its place
            key={index}
            preset={preset}
            index={index}
            model={model}
          />
        ))}
      </Presets>
    </List>
  );
});

const AnnotationPresetsDialog = withModal(undefined, { type: ModalType.Centered, width: 960, height: 560 })(
  AnnotationPresetsModal,
);

const Content = styled.div`
  display: flex;
  flex: 1;
  flex-direction: column;
  gap: 12px;
  min-height: 0;
  padding: 16px 8px; /* its buttons stand over that of the footer */
`;

const List = styled.div`
  display: flex;
  flex: 1;
  flex-direction: column;
  min-height: 0;
`;

const Presets = styled(ListContainer)`
  flex: 1;
  min-height: 0;
`;

const Titles = styled.div`
  display: flex;
  flex: none;
  padding: 0 1px 6px;
`;

/** With the room of a cell, so that both have the same shares. */
const Title = styled.span`
  min-width: 0;
  padding: 0 4px;
`;

const Buttons = styled.div`
  display: flex;
  flex: none;
  justify-content: flex-end;
`;

const Space = styled.span`
  flex: 1;
`;
