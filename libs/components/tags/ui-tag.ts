import type { TagType } from 'libs/chart-dataset/tags';

/** A tag as the tag field shows it. */
export interface UITag {
  id: string;
  name: string;
  /** Empty for one that was only typed so far. */
  type: TagType | '';
  /** Offered, but cannot be added. */
  disabled?: boolean;
}

/** What the field hands over: one that was offered, or no more than a name. */
export type AddedTag = Pick<UITag, 'name'> & Partial<UITag>;
