/**
 * Modules of Node.js, as plug-ins for devices import them. The engine has them, and runs these plug-ins. The window loads
 * the same files for their panels and the names of their classes, and has none: there each is a stand-in, which fails only
 * when it is used.
 */
const kNames =
  'assert buffer child_process cluster constants crypto dgram dns events fs http http2 https module net os path perf_hooks process querystring readline stream string_decoder timers tls tty url util v8 vm worker_threads zlib';
const names = new Set(kNames.split(' '));

export const isNodeModule = (name: string): boolean =>
  name.startsWith('node:') || names.has(name.split('/')[0] as string);

/** Its members are stand-ins too: they can be named, and be bases of classes. */
export function standInFor(name: string): object {
  const fail = () => {
    throw new Error(
      `${name} is not there in the window, which only learns from this file what the plug-in offers. The engine has it: use it in getDeviceModels(), in sample(), or in what these call.`,
    );
  };
  return new Proxy(class {}, {
    get: (target, member) => (member === 'prototype' ? target.prototype : standInFor(`${name}.${String(member)}`)),
    apply: fail,
    construct: fail,
  });
}
