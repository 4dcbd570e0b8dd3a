import type { StimulatorProtocol } from '../stimulator-protocol';

/** In the order in which they were made, also when a deletion was undone. */
export const sortProtocols = <Protocol extends Pick<StimulatorProtocol, 'id'>>(
  protocols: readonly Protocol[],
): Protocol[] => [...protocols].sort((a, b) => Number(a.id) - Number(b.id));
