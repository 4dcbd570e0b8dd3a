/** An asynchronous result that its owner settles from outside. The first settling wins; later ones change nothing. */
export class PromiseWithResolve<T = void> {
  readonly promise: Promise<T>;
  readonly resolve: (value: T | PromiseLike<T>) => void;
  readonly reject: (reason?: unknown) => void;

  constructor() {
    let resolve: this['resolve'] = () => {};
    let reject: this['reject'] = () => {};
    this.promise = new Promise((res, rej) => {
      resolve = res;
      reject = rej;
    });
    this.resolve = resolve;
    this.reject = reject;
  }
}

export class PromiseEx<T = void> extends PromiseWithResolve<T> {}
