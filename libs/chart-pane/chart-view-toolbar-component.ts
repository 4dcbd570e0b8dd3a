import { register } from 'libs/factory/index';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { ComponentType } from 'react';

/** What any part of the program adds to the toolbar of the chart. */
export const IChartViewToolbarComponent = register<
  unknown,
  {
    readonly Component: ComponentType<{ project?: FullProject }>;
    readonly location: string;
    /** Lower ones come first. The views that services have for the chart count as 0, 10, 20 and so on. */
    readonly priority: number;
  }
>('IChartViewToolbarComponent');
