/** Who moved the left edge of a view. Only a user's move ends the following of a recording. */
export enum ScrollOrigin {
  Programmatic = 1,
  UserDriven = 2,
}
