const objectsToIds = new WeakMap<object, string>();

/** The model of the window itself has no id, and cannot be an argument. */
export function rememberProxy<Proxied extends object>(proxy: Proxied, objectId: string | undefined): Proxied {
  if (objectId !== undefined) objectsToIds.set(proxy, objectId);
  return proxy;
}

/** What goes to the main window in place of proxies, also in lists: their ids. */
export function processArgs(args: readonly unknown[]): unknown[] {
  return args.map(argument => {
    const objectId = typeof argument === 'object' && argument !== null ? objectsToIds.get(argument) : undefined;
    return objectId ?? (Array.isArray(argument) ? processArgs(argument) : argument);
  });
}
