/**
 * Small models made of a state and what is to happen with it:
 *
 *     const { build } = withExtend({ Model: StateModel<MyState> })
 *       .withReaction(state => reaction(() => …, () => state.update()))
 *       .withDispose(state => state.release());
 *     const { model } = build(state);
 */
export class StateModel<State> {
  constructor(readonly state: State) {}
  create(): void {}
  dispose(): void {}
}

type ModelClass<State> = new (state: State) => StateModel<State>;

interface Extenders<State> {
  /** At the end of the model's life. */
  withDispose(onDispose: (state: State) => void): Extended<State>;
  /** For the whole of it. */
  withReaction(createReaction: (state: State) => () => void): Extended<State>;
}

interface Extended<State> extends Extenders<State> {
  readonly Type: ModelClass<State>;
  build(state: State): { model: StateModel<State> };
}

export function withExtend<State>({ Model }: { Model: ModelClass<State> }): Extenders<State> {
  const extended = (Type: ModelClass<State>): Extended<State> => ({
    Type,
    ...withExtend({ Model: Type }),
    build: state => {
      const model = new Type(state);
      model.create();
      return { model };
    },
  });
  return {
    withDispose: onDispose =>
      extended(
        class extends Model {
          override dispose(): void {
            super.dispose();
            onDispose(this.state);
          }
        },
      ),
    withReaction: createReaction =>
      extended(
        class extends Model {
          private disposeReaction: (() => void) | undefined;
          override create(): void {
            super.create();
            this.disposeReaction = createReaction(this.state);
          }
          override dispose(): void {
            super.dispose();
            this.disposeReaction?.();
          }
        },
      ),
  };
}
