/*
 * A press on this button asks the container around it to move on to another view. The button
 * passes on the metadata and the id, and the container decides what becomes of them.
 */
import { observer } from 'mobx-react-lite';
import { isPropertiesPanelsContainer } from '../models/panels-container';
import { ShowButton } from './show-button';

interface ShowSubPropertiesButtonProps {
  /** Of the view that the button stands in. */
  container?: unknown;
  metadata: unknown;
  viewModelId: string;
  visible?: boolean;
  /**
   * An empty text counts as none: with the id "units" the hover text is then "Show units".
   */
  hoverText?: string;
  ariaLabel?: string;
  className?: string;
  disabled?: boolean;
}

/** Leads from one properties view to a deeper one. */
export const ShowSubPropertiesButton = observer(function ShowSubPropertiesButton({
  container,
  metadata,
  viewModelId,
  visible,
  hoverText,
  ariaLabel,
  className,
  disabled = false,
}: ShowSubPropertiesButtonProps) {
  // A container that lacks navigateTo or closeActiveTab makes the press do nothing.
  const navigate = () => isPropertiesPanelsContainer(container) && container.navigateTo(metadata, viewModelId);
  return (
    <ShowButton
      iconId="vki-propspanel-outline"
      visible={visible}
      disabled={disabled}
      className={className}
      title={hoverText || `Show ${viewModelId}`}
      aria-label={ariaLabel || 'Show properties'}
      onMouseDown={disabled ? undefined : navigate}
      onClick={navigate}
    />
  );
});
