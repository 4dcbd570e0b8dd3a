/*
 * Shows the listed errors under a heading that counts them, each with its title, its details and,
 * if it has actions, a row of buttons. A button works on the notifications store and not on the
 * list passed in, so an entry disappears once the store has dropped it and the caller passes a new
 * list. For that, the entries must be the very objects that the store holds as `options`.
 */
import { Icon } from 'libs/components/icon';
import { StandardButton } from 'libs/components/standard-buttons';
import { StyledText } from 'libs/components/text/styled-text';
import { Text } from 'libs/components/text/text';
import type { NotificationAction } from 'libs/varn-errors/error-display';
import {
  getNotificationsStore,
  type NotificationOptions,
  notificationMessage,
} from 'libs/varn-state/notifications-store';
import styled, { useTheme } from 'libs/varn-styled-components';

/** All errors that are listed, the oldest first. */
export function ErrorNotification({ notificationInfos }: { notificationInfos: readonly NotificationOptions[] }) {
  const count = notificationInfos.length;
  return (
    <Column>
      <Heading>
        <StyledText
          styleName="PopoverTitle"
          id="toolbar-notification-popup-heading"
          overrides={{ forceSingleLine: true }}
        >{`Tarvix has encountered ${count} error${count > 1 ? 's' : ''}`}</StyledText>
      </Heading>
      <Rows>
        {notificationInfos.map((info, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: equal errors may be listed twice
          <SingleProjectError key={index} info={info} />
        ))}
      </Rows>
    </Column>
  );
}

function SingleProjectError({ info }: { info: NotificationOptions }) {
  const { title, details = '' } = notificationMessage(info);
  return (
    <Row>
      <Icon
        iconId="vki-warning"
        size={18}
        color={useTheme().warning}
        aria-label="Warning"
        title="Tarvix has encountered an error"
      />
      <Words>
        <Text weight="semibold" lineHeightInEm={1.4}>
          {title}
        </Text>
        <Details>{details}</Details>
        {info.actions && <ActionsButtons info={info} actions={info.actions} />}
      </Words>
    </Row>
  );
}

/** Each takes the error off the list. */
function ActionsButtons({ info, actions }: { info: NotificationOptions; actions: readonly NotificationAction[] }) {
  const dismiss = () => {
    const store = getNotificationsStore();
    // Others may have come and gone meanwhile, so positions say nothing.
    const position = store.notifications.findIndex(({ options }) => options === info);
    // -1 means that the error has already left the store, and then nothing is dismissed.
    if (position >= 0) store.dismissNotification(position);
  };
  // However many actions are of type "ignore", they share one button with a fixed text: of a fixup
  // and two ignores, one is left here, and 3 > 1 shows Ignore before it. The texts of the others
  // serve as keys and must differ.
  const others = actions.filter(({ type }) => type !== 'ignore');
  return (
    <Buttons>
      {actions.length > others.length && <StandardButton size="small" text="Ignore" onClick={dismiss} />}
      {others.map(({ type, text, performAction }) => (
        <StandardButton
          key={text}
          size="small"
          text={text}
          onClick={() => {
            // Actions of other types only dismiss. The fixup is called first and not awaited; if
            // it throws at once, the error stays listed.
            if (type === 'fixup') performAction?.();
            dismiss();
          }}
        />
      ))}
    </Buttons>
  );
}

const Column = styled.div`
  display: flex;
  flex-direction: column;
  width: 380px;
`;

const Heading = styled.div`
  padding: 10px 40px 8px 12px;
  border-bottom: 1px solid ${({ theme }) => theme.subtleDialogSeparatorColor};
`;

/**
 * Beyond this height the rows scroll, while the heading stays in place.
 */
const Rows = styled.div`
  max-height: 360px;
  overflow-y: auto;
  ${({ theme }) => theme.getNarrowThemedScrollbarCss()}
`;

/**
 * The line is drawn between neighbours: three rows have two.
 */
const Row = styled.div`
  display: flex;
  gap: 10px;
  padding: 10px 12px;

  & + & {
    border-top: 1px solid ${({ theme }) => theme.subtleDialogSeparatorColor};
  }
`;

/**
 * Without the zero minimum, a long unbroken word in the title could push the row beyond the width
 * of the column.
 */
const Words = styled.div`
  flex: 1;
  min-width: 0;
`;

/**
 * Line breaks in the details are kept, and long paths may break anywhere.
 */
const Details = styled.div`
  color: ${({ theme }) => theme.textColor(2)};
  font-size: 12px;
  line-height: 1.4;
  overflow-wrap: anywhere;
  user-select: text;
  white-space: pre-wrap;
`;

/**
 * An empty list of actions still renders this element; hiding it saves the margin above.
 */
const Buttons = styled.div`
  display: flex;
  flex-wrap: wrap;
  gap: 8px;
  margin-top: 8px;

  &:empty {
    display: none;
  }
`;
