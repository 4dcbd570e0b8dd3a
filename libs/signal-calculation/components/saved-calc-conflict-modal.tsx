/*
 * Tells the user, after an import, which saved calculations clash with those of the project and
 * which signals were removed for that reason. The component only reads its model and puts fixed
 * texts around the two lists; its button dismisses the active modal and changes nothing else. The
 * wrapped version at the end of the logic adds the modal around it.
 */
import type { Signal } from 'libs/chart-dataset/signal';
import { Glyph } from 'libs/components/glyph';
import { kDefaultModalBuffer, ModalType } from 'libs/components/hoc/modal-size';
import { withModal } from 'libs/components/hoc/with-modal';
import { StandardButton } from 'libs/components/standard-buttons';
import { StyledText } from 'libs/components/text/styled-text';
import { kChartViewTitle, kCommonTxtContinue } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { kAppModalHeadingId } from 'libs/varn-state/components/app-modal-access';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';

/**
 * Both lists are read during rendering, under `observer`, so the dialog follows them where they
 * are observable. Signals are told apart by their local ids, since two may show the same name.
 */
export interface SavedCalcConflictModel {
  create(): void;
  /** They are gone by now. */
  conflictingSignals: readonly Pick<Signal, 'id' | 'displayName'>[];
  /**
   * The names serve as React keys as well, so none may occur twice.
   */
  savedCalcs: readonly string[];
}

/**
 * This and the texts below are made once, when the module is loaded, not at each rendering.
 */
const kTitle = localise('saved-calc-conflict-modal.title', 'Recording successfully imported with conflict');
const kCurrentState = localise(
  'saved-calc-conflict-modal.content.current-state-details',
  'Different versions of the following saved calculations in the imported recording also exist in this project:',
);
/**
 * The quotes are plain ones, so ${0} reaches localise as it stands and is filled from the argument
 * after it. With backticks it would become '0' before that.
 */
const kRemovedSignals = localise(
  'saved-calc-conflict-modal.content.removed-signals-header',
  'The following calculated signals created from those calculations have been removed from the ${0}:',
  kChartViewTitle,
);
const kFix = localise(
  'saved-calc-conflict-modal.content.fix-details',
  'To fix this, you can import this recording into a different project, or contact your support representative.',
);

/** Says which signals an imported recording has lost, because the project has other calculations under the same names. */
export const SavedCalcConflict = observer(({ model }: { model: SavedCalcConflictModel }) => (
  <Content>
    <Warning>
      <Glyph iconId="vki-warning" style={{ fontSize: 77, lineHeight: '81px' }} />
    </Warning>
    <div id={kAppModalHeadingId}>
      <StyledText styleName="Subtitle" overrides={{ relativeSize: 3, lineHeightInEm: 1.35, alignment: 'center' }}>
        {kTitle}
      </StyledText>
    </div>
    <Details>{kCurrentState}</Details>
    <Names>
      {model.savedCalcs.map(name => (
        <li key={name}>{name}</li>
      ))}
    </Names>
    <Details>{kRemovedSignals}</Details>
    <Names>
      {model.conflictingSignals.map(({ id, displayName }) => (
        <li key={id.localId}>{displayName}</li>
      ))}
    </Names>
    <Details>{kFix}</Details>
    <StandardButton
      text={kCommonTxtContinue}
      title={kCommonTxtContinue}
      aria-label={kCommonTxtContinue}
      onClick={() => getAppModalAccess().dismissActiveModal()}
    />
  </Content>
));

export const SavedCalcConflictModal = withModal(kDefaultModalBuffer, {
  type: ModalType.ResponsiveCentered,
  width: 400,
  height: 320,
  widthRestriction: 'exact',
  heightRestriction: 'min',
})(SavedCalcConflict);

/**
 * The styled parts may stand below the component that uses them, because it reads them only when
 * it renders, after the whole module has run. With border-box, the 24px on either side lie within
 * the full width; otherwise the content would be 48px wider than its container.
 */
const Content = styled.div`
  display: flex;
  flex-direction: column;
  align-items: center;
  gap: 12px;
  box-sizing: border-box;
  width: 100%;
  padding: 24px 24px 20px;
`;

const Warning = styled.div`
  color: ${({ theme }) => theme.otherColor('warning')};
`;

const Details = styled.div`
  color: ${({ theme }) => theme.textColor(2)};
  line-height: 1.45;
  text-align: center;
`;

/**
 * A long name without spaces may break at any point. Unlike 'break-word', 'anywhere' also counts
 * these breaks in the minimum width, so the list can shrink to fit.
 */
const Names = styled.ul`
  max-width: 100%;
  margin: 0;
  padding: 0;
  line-height: 1.45;
  list-style: none;
  overflow-wrap: anywhere;
  text-align: center;
`;
