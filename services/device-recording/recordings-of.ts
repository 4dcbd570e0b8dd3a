import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { Recordings } from './recordings';

/**
 * The recordings of a project with all that they can do. A project only promises what it needs itself, so that it works with
 * others; this is the one place that knows whose they are.
 */
export const recordingsOf = ({ recordings }: Pick<FullProject, 'recordings'>): Recordings => recordings as Recordings;
