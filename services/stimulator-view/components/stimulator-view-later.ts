import { showLater } from 'libs/components/show-later';

export const StimulatorView = showLater(async () => (await import('./stimulator-view')).StimulatorView);
