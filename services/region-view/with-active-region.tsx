import { observer } from 'mobx-react-lite';
import { type ComponentType, useMemo } from 'react';
import type { RegionPropertiesModel } from './region-properties-model';

interface PanelProps {
  model: RegionPropertiesModel;
}

/** Begins the panel anew for each region that becomes active. Without one there is nothing to be seen. */
export const withActiveRegion = (Panel: ComponentType<PanelProps>) =>
  observer(function WithActiveRegion({ model }: PanelProps) {
    const { activeRegion } = model;
    // The regions of a copied recording have the same ids.
    const place = activeRegion && `${activeRegion.dataset.id} ${activeRegion.id}`;
    const current = useMemo(() => model.forActiveRegion(), [model, place, model.container]);
    return activeRegion ? <Panel key={place} model={current} /> : null;
  });
