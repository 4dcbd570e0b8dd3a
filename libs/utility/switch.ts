/** Stands in the branch that no kind of a closed set can reach; a kind without a branch then fails the type check. */
export function ensureUnreachable(_kind: never): void {}
