/*
 * Shows its children in line while they fit, and otherwise behind a button that opens them in a
 * popup. A resize observer on the container delivers the width, and comparing it with the minimum
 * width picks the form at each render. The same children are used in both places, but are mounted
 * anew when the form changes.
 */
import { CloseButton } from 'libs/components/close-button';
import { ControlRow } from 'libs/components/control-row';
import { withPopup } from 'libs/components/hoc/with-popup';
import { BorderlessButton } from 'libs/components/standard-buttons';
import { useResizeObserver } from 'libs/components/use-resize-observer';
import { kChartViewTitle } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { HelpContent, hoverHelp } from 'libs/varn-help';
import styled from 'libs/varn-styled-components';
import { type ReactNode, useState } from 'react';

interface ControlRowCollapsibleContentProps {
  /**
   * Goes into the ids of the popup and its heading, so toolbars on the same page need different
   * ones.
   */
  identifier: string;
  /** Of the controls, in pixels. */
  minimumWidth: number;
  collapsedButtonHoverText: string;
  children?: ReactNode;
}

const kHelp = (
  <HelpContent
    title="See more options"
    content={[
      {
        icon: 'click',
        content: localise('control-row-collapsible-content.text', 'Click to view more ${0} options', kChartViewTitle),
      },
    ]}
  />
);

/** Controls of a toolbar. Where they have no room, a button takes their place and shows them in a popup. */
export function ControlRowCollapsibleContent(props: ControlRowCollapsibleContentProps) {
  const { identifier, minimumWidth, collapsedButtonHoverText, children } = props;
  const [{ width }, setContainer] = useResizeObserver();
  // Kept when the controls unfold: a popup that was open then is open again once they fold.
  const [isOpen, setIsOpen] = useState(false);
  // Until a width is measured the controls count as fitting. With a minimum of 160, a width of 159
  // folds them and 160 does not.
  const isCollapsed = width !== undefined && width < minimumWidth;
  const headingId = `collapsible-content-popover-heading-${identifier}`;
  const close = () => setIsOpen(false);
  return (
    <Container ref={setContainer}>
      {isCollapsed ? (
        <Anchor {...hoverHelp(kHelp)}>
          <BorderlessButton
            icon="vki-collapsible-content"
            showDownArrow
            title={collapsedButtonHoverText}
            isToggledOn={isOpen}
            onClick={() => setIsOpen(!isOpen)}
          />
          <ControlsPopup
            show={isOpen}
            popupId={`collapsible-content-popover-id-${identifier}`}
            headingId={headingId}
            appearFrom="bottom"
            popupStyle="dropdown"
            offsetX={10}
            offsetY={4}
            expectedWidth={minimumWidth + 20}
            close={{ onClose: close }}
          >
            <ControlRow id={headingId} style={{ width: minimumWidth + 20 }}>
              {children}
              <CloseButton
                title={localise('control-row-collapsible-content.close', 'Close this toolbar')}
                onClick={close}
              />
            </ControlRow>
          </ControlsPopup>
        </Anchor>
      ) : (
        children
      )}
    </Container>
  );
}

/**
 * Adds no markup of its own: withPopup supplies the frame, and the inner component just passes its
 * children on.
 */
const ControlsPopup = withPopup()(({ children }: { children?: ReactNode }) => children);

/**
 * The minimum of 0 lets the container become narrower than its controls. Without it the flex item
 * would keep their width, and the measured value might not fall below the limit.
 */
const Container = styled.div`
  display: flex;
  flex: 1;
  align-items: center;
  min-width: 0;
`;

const Anchor = styled.div`
  display: flex;
`;
