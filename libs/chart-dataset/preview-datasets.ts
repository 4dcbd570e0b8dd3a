/** Of datasets that show a region or a stimulus. They belong to no recording that could be open. */
const kBeginnings = ['RegionDataset', 'StimulatorPreviewDataset'];

export const isPreviewDataset = ({ id }: { id: string }): boolean => kBeginnings.some(start => id.startsWith(start));
