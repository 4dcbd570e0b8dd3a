/**
 * Opens the properties of a thing in a popup, from which deeper views can be reached. Everything in the popup is made when it
 * opens and disposed when it closes or the button goes away.
 */
import { getDisplayName } from 'libs/components/hoc/get-display-name';
import { withPopup } from 'libs/components/hoc/with-popup';
import { PopupContent } from 'libs/components/popup-content';
import { handleError } from 'libs/varn-errors/handle-error';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { type ComponentProps, type ComponentType, type ReactNode, useEffect, useId, useRef, useState } from 'react';
import { HierarchicalPanelAreaModel, type PanelAreaModel } from '../models/panel-area-model';
import { type MakePropertiesViewDescriptor, PropertiesNavigator } from '../models/properties-navigator';
import type { PropertiesPanel } from '../models/properties-plugins';
import { makePropertiesViewDescriptorFromServices } from '../models/view-descriptor';
import { isApplyCancellable } from '../models/with-apply-cancel';
import { PanelArea } from './panel-area';
import { registerPopupCloser } from './popup-closers';
import { ChannelHeaderButton } from './show-button';

export const kDefaultPropsPopupWidth = 350;
export const kDefaultPropsPopupHeight = 150;

export function makeTabbedContainer(): PanelAreaModel {
  const area = new HierarchicalPanelAreaModel();
  area.onCreate(0);
  return area;
}

export interface ShowInPopupButtonProps {
  /** What the properties are of. */
  model: unknown;
  propertiesViewModelId: string;
  makePropertiesViewDescriptor: MakePropertiesViewDescriptor;
  makeNavigator?: (makePropertiesViewDescriptor: MakePropertiesViewDescriptor) => PropertiesNavigator;
  makeTabbedContainer?: () => PanelAreaModel;
  /** Given by an owner that opens and closes the popup itself. */
  show?: boolean;
  /** Asks such an owner to open it. */
  onOpen?: () => void;
  onDidOpen?: (firstViewModel: PropertiesPanel, navigator: PropertiesNavigator) => void;
  onClose?: () => void;
  visible?: boolean;
  hoverText?: string;
  /** Pixels. */
  popupOffsetX?: number;
  appearFrom?: ComponentProps<typeof PropertiesPopup>['appearFrom'];
  /** Otherwise the press of the mouse opens. */
  openOnButtonUp?: boolean;
  /** What opens the popup, in place of the small button. */
  children?: ReactNode;
}

export const ShowInPopupButton = observer(function ShowInPopupButton(props: ShowInPopupButtonProps) {
  const { model, propertiesViewModelId, show, hoverText = 'Show properties', children } = props;
  const id = useId();
  const [isOpen, setIsOpen] = useState(false);
  const [navigator] = useState(() => {
    const make = props.makeNavigator ?? (makeDescriptor => new PropertiesNavigator(makeDescriptor));
    return make(props.makePropertiesViewDescriptor);
  });
  /** While the popup is open. The reference is for a press and the click that follows it, between which nothing is drawn. */
  const [area, setArea] = useState<PanelAreaModel>();
  const opened = useRef<{ area: PanelAreaModel; forgetCloser: () => void }>(undefined);

  const disposeArea = () => {
    opened.current?.forgetCloser();
    opened.current?.area.dispose();
    opened.current = undefined;
  };
  useEffect(() => disposeArea, []);

  const latest = useRef(props);
  latest.current = props;
  const close = () => {
    setIsOpen(false);
    setArea(undefined);
    latest.current.onClose?.();
    disposeArea();
  };

  const open = () => {
    if (show === false) props.onOpen?.();
    if (opened.current) return;
    const newArea = (props.makeTabbedContainer ?? makeTabbedContainer)();
    navigator.init(newArea);
    opened.current = { area: newArea, forgetCloser: registerPopupCloser(close) };
    setArea(newArea);
    if (!show) setIsOpen(true);
    navigator.navigateTo(model, propertiesViewModelId);
    const first = newArea.tabs[0]?.model;
    if (!first) return;
    first.onNavigatorInit?.();
    props.onDidOpen?.(first, navigator);
  };

  // An owner opened the popup. Nobody above an effect could handle a failure.
  useEffect(() => {
    if (show && !isOpen) handleError(open);
  }, [show, isOpen]);

  const popup = (show ?? isOpen) && area && (
    <OpenPopup
      area={area}
      close={close}
      headingId={id}
      appearFrom={props.appearFrom}
      popupOffsetX={props.popupOffsetX}
    />
  );

  if (children) {
    return (
      <Anchor
        id={id}
        title={hoverText}
        onClick={() => !area && open()}
        onMouseDown={event => {
          if (props.openOnButtonUp) return;
          if (!area) open();
          event.stopPropagation();
        }}
      >
        {children}
        {popup}
      </Anchor>
    );
  }
  return (
    <ChannelHeaderButton
      id={id}
      iconId="vki-properties"
      visible={props.visible}
      aria-label="Show properties"
      title={hoverText}
      onMouseDown={event => {
        event.stopPropagation();
        open();
      }}
      onClick={open}
    >
      {popup}
    </ChannelHeaderButton>
  );
});

interface OpenPopupProps extends Pick<ShowInPopupButtonProps, 'appearFrom' | 'popupOffsetX'> {
  area: PanelAreaModel;
  close: () => void;
  headingId: string;
}

const OpenPopup = observer(function OpenPopup({
  area,
  close,
  headingId,
  appearFrom = 'top left',
  popupOffsetX,
}: OpenPopupProps) {
  const models = area.tabs.flatMap(({ model }) => model ?? []);
  const selected: PropertiesPanel | undefined = models[area.selectedTabIndex];
  const width = selected?.desiredWidth || kDefaultPropsPopupWidth;
  // The first view's height stays, so that the popup does not shrink on the way into deeper ones.
  const height = selected && Math.max(selected.desiredHeight ?? 0, models[0].desiredHeight ?? 0);
  return (
    <PropertiesPopup
      show
      appearFrom={appearFrom}
      appearFromIsFixed
      hasSmallArrow
      expectedWidth={width}
      expectedHeight={height || kDefaultPropsPopupHeight}
      offsetX={popupOffsetX ?? Math.max(-60, -0.33 * width)}
      isModal={() => isApplyCancellable(selected)}
      takesFocus
      close={{ onClose: close, button: true }}
      headingId={headingId}
      area={area}
      width={width}
      minHeight={height || kDefaultPropsPopupHeight}
    />
  );
});

interface PopupViewProps {
  area: PanelAreaModel;
  width: number;
  minHeight: number;
}

const PropertiesPopup = withPopup()(({ area, width, minHeight }: PopupViewProps) => (
  <Sized style={{ width, minHeight }}>
    <PanelArea model={area} sizedExplicitly={false} extraContent={<RoomForCloseButton />} />
  </Sized>
));

/** In a narrow window a view gets less width than it asks for, or its buttons would be out of sight. */
const Sized = styled(PopupContent)`
  max-width: 100%;
  padding: 8px;
  transition: width 100ms;
`;

const RoomForCloseButton = styled.span`
  flex: none;
  width: 22px;
`;

const Anchor = styled.div`
  position: relative;
`;

/** Gives a component the way in which it finds properties views. */
export const withMakePropertiesViewDescriptor =
  (makePropertiesViewDescriptor: MakePropertiesViewDescriptor) =>
  <P extends { makePropertiesViewDescriptor: MakePropertiesViewDescriptor }>(
    Wrapped: ComponentType<P>,
  ): ComponentType<Omit<P, 'makePropertiesViewDescriptor'>> => {
    const WithPropertiesViewDescriptor = (props: Omit<P, 'makePropertiesViewDescriptor'>) => (
      <Wrapped {...(props as P)} makePropertiesViewDescriptor={makePropertiesViewDescriptor} />
    );
    WithPropertiesViewDescriptor.displayName = `WithPropertiesViewDescriptor(${getDisplayName(Wrapped)})`;
    return WithPropertiesViewDescriptor;
  };

/** Finds the views among those of the window's services. */
export const ShowPropertiesViewInPopupButton = withMakePropertiesViewDescriptor(
  makePropertiesViewDescriptorFromServices,
)(ShowInPopupButton);
