/*
 * Puts switches, checkboxes, radio buttons and color selectors on the kit's page, most of them
 * working. Two pieces of state drive the live ones: a boolean shared by the on/off controls and a
 * color index shared by the selectors. Controls come in pairs, one showing the boolean and one its
 * opposite, so a single click moves them all and both looks are on the page at any time. Controls
 * with a literal value keep that look whatever the state is.
 */
import { getAllChannelColorSelectorColors, getAllColorSelectorColors } from 'libs/color/colors';
import { ColorPicker } from 'libs/components/colors/color-picker';
import { ColorSelector } from 'libs/components/colors/color-selector';
import { LabelledCheckbox } from 'libs/components/forms/checkbox';
import { StyledRadioButton } from 'libs/components/forms/styled-radio-button';
import { UILabel } from 'libs/components/text/label';
import { ToggleSwitch } from 'libs/components/toggle-switch';
import { UISwitch } from 'libs/components/ui-switch';
import { useState } from 'react';
import { Forced, Row } from '../parts';

export const title = 'Choices';

export default function Choices() {
  // Controls bound to !isOn have to invert on the way back too. With isOn true the second toggle
  // shows off; when its callback receives true, setOn(!true) stores false, and that toggle then
  // shows on. Passing setOn directly there would store true again and leave it unchanged.
  const [isOn, setOn] = useState(true);
  // One index serves two different color lists, so it has to be valid in both. Choosing a color in
  // one selector moves the other two to the same position, which may be another color in the
  // signal list.
  const [color, setColor] = useState(4);
  // Reads isOn from the render that created it, which suits handlers that take no value from the
  // control.
  const flip = () => setOn(!isOn);
  // Each pair of id and htmlFor ties a label to its radio button, so the ids all and some must be
  // unique on the whole page, not just in this section.
  return (
    <>
      <Row>
        <UISwitch isOn={isOn} onClick={flip} ariaIdentifier="Regions" offLabelText="Off" onLabelText="On" />
        <UISwitch isOn={!isOn} onClick={flip} ariaIdentifier="Events" offLabelText="Off" onLabelText="On" />
        <UISwitch isOn={isOn} onClick={flip} ariaIdentifier="Small" size="small" onLabelText="small" />
        <UISwitch isOn={!isOn} onClick={flip} ariaIdentifier="Small and off" size="small" />
        <UISwitch isOn={false} ariaIdentifier="Muted protocol" showWarningWhenOff onLabelText="muted protocol" />
      </Row>
      <Row>
        <UISwitch isOn disabled ariaIdentifier="Disabled" onLabelText="disabled" />
        <UISwitch isOn ariaIdentifier="Output" customOnColor="success" onLabelText="output" />
        <Forced state="focus">
          <UISwitch isOn ariaIdentifier="Focused" />
        </Forced>
        <Forced state="hover">
          <UISwitch isOn={false} ariaIdentifier="Under the pointer" />
        </Forced>
      </Row>
      <Row>
        <ToggleSwitch isOn={isOn} toggleCallback={setOn} labelText="Show events" totalWidth={130} animate />
        <ToggleSwitch isOn={!isOn} toggleCallback={on => setOn(!on)} labelText="Off" trackHeight={12} totalWidth={90} />
        <ToggleSwitch isOn disabled labelText="Disabled" totalWidth={120} />
      </Row>
      <Row>
        <LabelledCheckbox name="Show regions" checked={isOn} onChange={setOn} />
        <LabelledCheckbox name="Show events" checked={!isOn} onChange={on => setOn(!on)} />
        <LabelledCheckbox name="Disabled" checked disabled onChange={setOn} />
        <Forced state="focus">
          <LabelledCheckbox name="Focused" checked onChange={setOn} />
        </Forced>
      </Row>
      <Row>
        <span>
          <StyledRadioButton id="all" radioGroup="signals" checked={isOn} onChange={() => setOn(true)} />
          <UILabel htmlFor="all" leftIndent={8}>
            All signals
          </UILabel>
        </span>
        <span>
          <StyledRadioButton id="some" radioGroup="signals" checked={!isOn} onChange={() => setOn(false)} />
          <UILabel htmlFor="some" leftIndent={8}>
            Select signals
          </UILabel>
        </span>
        <StyledRadioButton radioGroup="small" sizeType="small" aria-label="Small" checked onChange={flip} />
        <StyledRadioButton radioGroup="disabled" aria-label="Disabled" checked disabled onChange={flip} />
        <Forced state="focus">
          <StyledRadioButton radioGroup="focused" aria-label="Focused" checked onChange={flip} />
        </Forced>
      </Row>
      <Row>
        {[
          { name: 'Annotation color', colors: getAllColorSelectorColors() },
          { name: 'Signal color', colors: getAllChannelColorSelectorColors() },
        ].map(({ name, colors }) => (
          <div key={name} style={{ width: 136 }}>
            <ColorSelector colors={colors} selectedIndex={color} popupTitle={name} onChange={setColor} />
          </div>
        ))}
        <ColorPicker
          colors={getAllColorSelectorColors()}
          selectedIndex={color}
          popupTitle="Annotation color"
          hoverText="Edit annotation color"
          onChange={setColor}
        />
      </Row>
    </>
  );
}
