/*
 * Lays out samples of the text components to look at: the styles are read from textStyles at run
 * time, so a new one appears by itself, while the intents come from a list that has to be extended
 * by hand.
 */
import { UILabel } from 'libs/components/text/label';
import { StyledText, type TextStyleName, textStyles } from 'libs/components/text/styled-text';
import { Text, type TextIntent } from 'libs/components/text/text';
import { WidgetTitleBarIcon, WidgetTitleBarText } from 'libs/components/widget-title';
import { Row } from '../parts';

export const title = 'Text';

/**
 * The type rejects an intent that does not exist, but it does not notice one that is missing here.
 */
const intents: TextIntent[] = [
  'extradim',
  'dim',
  'muted',
  'standard',
  'bright',
  'warning',
  'danger',
  'info',
  'accent',
  'success',
];

export default function Texts() {
  return (
    <>
      {(Object.keys(textStyles) as TextStyleName[]).map(name => (
        <StyledText key={name} styleName={name}>
          {name}: annotations can be added while sampling
        </StyledText>
      ))}
      <br />
      <Row>
        {intents.map(intent => (
          <Text key={intent} intent={intent}>
            {intent}
          </Text>
        ))}
      </Row>
      <Text forceSingleLine elementWidth="220px" intent="muted">
        Clipped with its descenders: gjpqy, and with an ellipsis
      </Text>
      <Row>
        <WidgetTitleBarIcon iconId="vki-stimulator" />
        <WidgetTitleBarText>Stimulator Control</WidgetTitleBarText>
      </Row>
      <UILabel htmlFor="labelled">Label of a control</UILabel>
      <input id="labelled" />
    </>
  );
}
