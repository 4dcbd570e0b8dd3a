/*
 * A press or click hands the id of a view model to the active properties in the UI store. What the
 * button shows depends on the two flags it is given, and it keeps no state.
 */
import { HelpContent, hoverHelp } from 'libs/varn-help';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { observer } from 'mobx-react-lite';
import { ShowButton } from './show-button';

interface ShowInSidebarButtonProps {
  propertiesViewModelId: string;
  /** The sidebar shows these properties. */
  isSelected?: boolean;
  visible?: boolean;
}

const help = (
  <HelpContent
    title="Show properties of the View"
    content={[{ icon: 'click', content: 'Single click to show properties of the view in the sidebar.' }]}
  />
);

export const ShowInSidebarButton = observer(function ShowInSidebarButton({
  propertiesViewModelId,
  isSelected,
  visible,
}: ShowInSidebarButtonProps) {
  // Serves mouse down and click alike, so one click may set the same id twice. Without a store, or
  // active properties in it, nothing happens.
  const show = () => getUIStore()?.activeProperties?.set(propertiesViewModelId);
  return (
    <ShowButton
      {...hoverHelp(help)}
      iconId="vki-properties"
      opacity={0.6}
      visible={visible}
      aria-label="Show properties of view in sidebar"
      title={isSelected ? 'Showing properties' : 'Show properties'}
      onMouseDown={event => {
        event.stopPropagation(); // what the button stands in has properties of its own
        show();
      }}
      onClick={show}
    />
  );
});
