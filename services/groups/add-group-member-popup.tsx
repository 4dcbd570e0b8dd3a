import { withPopup } from 'libs/components/hoc/with-popup';
import { ListButton } from 'libs/components/list/components/list-button';
import {
  ListButtonCell,
  ListContainer,
  ListRow,
  ListTitleAndSubtitleCell,
} from 'libs/components/list/components/list-row';
import { StyledPopupContent } from 'libs/components/popup-content';
import { StyledText } from 'libs/components/text/styled-text';
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { ActiveGroupModel } from './active-group-model';

const kPopupWidth = 240;
const kListHeight = 200;

const AvailableSubjects = observer(function AvailableSubjects({ model }: { model: ActiveGroupModel }) {
  const { candidateSubjects } = model;
  if (!model.hasCandidateSubjects) {
    return (
      <Content>
        <StyledText styleName="PopoverTitle" overrides={{ alignment: 'center', elementWidth: '100%' }}>
          {localise('add-group-member-popup-noSubjects', 'No subjects available')}
        </StyledText>
      </Content>
    );
  }
  return (
    <Content>
      <StyledText styleName="PopoverTitle" overrides={{ alignment: 'center', elementWidth: '100%', spaceAfter: 12 }}>
        {localise('add-group-member-popup-modalTitle', 'Available subjects:')}
      </StyledText>
      <ListContainer listBorderStyle="top-and-bottom" style={{ height: kListHeight }}>
        {candidateSubjects.map(subject => (
          <ListRow
            key={subject.name}
            rowHeight="single-line"
            onlyShowButtonsOnHover
            aria-label={localise('add-group-member-popup-addLabel', 'Subject to add to group')}
            onClick={() => model.addSubjectToGroup(subject)}
          >
            <ListTitleAndSubtitleCell titleText={subject.displayName} indentType="flat-list" />
            <ListButtonCell
              content={
                <ListButton
                  icon="vki-add"
                  title={localise('add-group-member-popup-addSubject', 'Add subject to this group')}
                  onClick={event => {
                    event.stopPropagation();
                    model.addSubjectToGroup(subject);
                  }}
                />
              }
            />
          </ListRow>
        ))}
      </ListContainer>
    </Content>
  );
});

const Content = styled(StyledPopupContent)`
  width: ${kPopupWidth}px;
`;

const Popup = withPopup()(AvailableSubjects);

/** Stands in the button that opens it, and stays open while subjects are added. */
export const AddGroupMemberPopup = observer(function AddGroupMemberPopup({ model }: { model: ActiveGroupModel }) {
  return (
    <Popup
      key={model.candidateSubjects.length}
      model={model}
      popupId="add-group-member-popup"
      show={model.showMemberPicker}
      close={{ onClose: () => model.setShowMemberPicker(!model.showMemberPicker) }}
      appearFrom="top right"
      hasSmallArrow
      expectedWidth={kPopupWidth}
      expectedHeight={kListHeight + 50}
    />
  );
});
