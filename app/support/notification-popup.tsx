/** All lasting messages of one kind, in the popup of the button that stands for them. */
import { withPopup } from 'libs/components/hoc/with-popup';
import type { NotificationDefinition } from 'libs/service-api/service-api-interfaces';
import styled from 'libs/varn-styled-components';
import type { ShownNotifications } from './shown-notifications';

interface ContentProps
  extends Pick<ShownNotifications, 'notificationInfos'>,
    Pick<NotificationDefinition, 'component'> {
  /** In pixels. */
  minWidth: number;
}

export const NotificationPopup = withPopup()(({ component: Content, notificationInfos, minWidth }: ContentProps) => (
  <Filled style={{ minWidth }}>
    <Content notificationInfos={notificationInfos} />
  </Filled>
));

const Filled = styled.div`
  display: flex;
  flex-direction: column;
`;
