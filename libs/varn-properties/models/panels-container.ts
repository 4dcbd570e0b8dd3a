/** Through this, a properties view moves on to others and closes, without knowing where it is shown. */
export interface PropertiesPanelsContainer {
  navigateTo(metadata: unknown, viewModelId: string): void;
  /**
   * With the flag, the popup closes when the first view does. A view that names itself closes only itself, and nothing when it
   * has ended in another way meanwhile.
   */
  closeActiveTab(closeActivePopupIfSingleTab?: boolean, view?: object): void;
}

export function isPropertiesPanelsContainer(container: unknown): container is PropertiesPanelsContainer {
  const { navigateTo, closeActiveTab } = (container ?? {}) as Partial<PropertiesPanelsContainer>;
  return typeof navigateTo === 'function' && typeof closeActiveTab === 'function';
}
