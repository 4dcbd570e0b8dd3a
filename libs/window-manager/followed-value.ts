import { getErrorObject } from 'libs/varn-errors/handle-error';
import { getDependencyTree, Reaction } from 'mobx';

/** Reads a value and tells when it may be another one, as far as it comes from observable state. */
export class FollowedValue {
  private readonly reaction: Reaction;

  constructor(
    private readonly readValue: () => unknown,
    onChange: () => void,
  ) {
    this.reaction = new Reaction('value shown in a child window', onChange);
  }

  /** Fails with the failure of the read. */
  read(): unknown {
    let value: unknown;
    let failure: Error | undefined;
    this.reaction.track(() => {
      try {
        value = this.readValue();
        if (Array.isArray(value)) value.length; // the child knows a list by its length
      } catch (error) {
        failure = getErrorObject(error);
      }
    });
    if (failure) throw failure;
    return value;
  }

  get isObservable(): boolean {
    return (getDependencyTree(this.reaction).dependencies?.length ?? 0) > 0;
  }

  dispose(): void {
    this.reaction.dispose();
  }
}
