/** How the undo history tells stored actions apart. The records themselves belong to the stored form. */
export { actionSubjectsAreSame } from 'libs/legacy-serialiser/action-subject';
