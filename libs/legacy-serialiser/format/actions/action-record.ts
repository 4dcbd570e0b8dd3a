/**
 * Declares the record classes of old actions from a table: which fields they store and how they describe themselves.
 * The type id is the name of the action; it must never change.
 */
import type { Persistable } from 'libs/persistence/persistable';
import { type PersistableVersion, persistableClass } from 'libs/persistence/persistable-class';
import { objectOrRef } from 'libs/persistence/references';
import { createModelSchema, type PropSchema, type Props } from 'libs/serialiser/model-schema';
import { primitive } from 'libs/serialiser/primitive';
import { list } from 'libs/serialiser/prop-types';
import { fail, PersistentAction } from './action-bases';

export interface Field<Value> {
  form(): PropSchema;
  /** A new value for each record that does not store the field. */
  initial?(): Value;
}

export const text: Field<string> = { form: primitive, initial: () => '' };
export const flag: Field<boolean> = { form: primitive, initial: () => false };
export const number: Field<number | undefined> = { form: primitive };
export const texts: Field<string[]> = { form: list, initial: () => [] };
/** An object that the action refers to. */
export const refersTo = <Value>(): Field<Value> => ({ form: objectOrRef });
export const refersToAll = <Value>(): Field<Value[]> => ({ form: () => list(objectOrRef()), initial: () => [] });

type Fields = Record<string, Field<unknown>>;
type Values<F extends Fields> = { -readonly [Name in keyof F]: F[Name] extends Field<infer Value> ? Value : never };
type ActionRecord<F extends Fields> = Values<F> & Omit<PersistentAction, keyof F>;

interface Behaviour<F extends Fields, Args extends unknown[]> {
  short: string | ((record: ActionRecord<F>) => string);
  long?(record: ActionRecord<F>): string | undefined;
  /** Fields of a record that is made in place of being read. */
  make?(...args: Args): Partial<Values<F>> | undefined;
  do?(record: ActionRecord<F>, restoring?: boolean): void;
  undo?(record: ActionRecord<F>): void;
  preSerialize?(record: ActionRecord<F>): void;
  complete?(record: ActionRecord<F>): void;
  /** What `doFunc` and `undoFunc` fail with when they have no steps. */
  refusal?: string;
  /** Version 1, where these fields were stored otherwise; the record is then at version 2. */
  earlier?: { fields: Fields; upgrade(record: ActionRecord<F>): void };
}

export type ActionRecordClass<F extends Fields, Args extends unknown[]> = new (...args: Args | []) => ActionRecord<F>;

/** `fields` may name `actionSubject`, which every record stores, to say what it is. */
export function actionRecord<const F extends Fields, Args extends unknown[] = []>(
  name: string,
  fields: F,
  behaviour: Behaviour<F, Args>,
): ActionRecordClass<F, Args> {
  const { short, long, make, refusal } = behaviour;
  const initialValues = Object.entries(fields).filter(([field]) => field !== 'actionSubject');

  class RecordOfAction extends PersistentAction {
    constructor(...args: unknown[]) {
      super();
      for (const [field, { initial }] of initialValues) Object.assign(this, { [field]: initial?.() });
      if (args.length > 0) Object.assign(this, make?.(...(args as Args)));
    }
    private get record(): ActionRecord<F> {
      return this as unknown as ActionRecord<F>;
    }
    override get shortDescription(): string {
      return typeof short === 'string' ? short : short(this.record);
    }
    override get longDescription(): string | undefined {
      return long?.(this.record);
    }
    override doFunc(restoring?: boolean): void {
      if (!behaviour.do) fail(refusal);
      behaviour.do(this.record, restoring);
    }
    override undoFunc(): void {
      if (!behaviour.undo) fail(refusal);
      behaviour.undo(this.record);
    }
    override preSerialize(): void {
      if (!behaviour.preSerialize) fail();
      behaviour.preSerialize(this.record);
    }
    override onDeserializeComplete(): void {
      behaviour.complete?.(this.record);
    }
  }

  Object.defineProperty(RecordOfAction, 'name', { value: name });
  createModelSchema(RecordOfAction, propsOf(fields));
  persistableClass(name, [], versionsOf(fields, behaviour))(RecordOfAction as new () => Persistable);
  return RecordOfAction as unknown as ActionRecordClass<F, Args>;
}

function propsOf(fields: Fields): Props {
  const own = Object.entries(fields).filter(([field]) => field !== 'actionSubject');
  return Object.fromEntries(own.map(([field, { form }]) => [field, form()]));
}

function versionsOf<F extends Fields>(fields: F, { earlier }: Behaviour<F, never>): PersistableVersion[] {
  if (!earlier) return [];
  class FirstVersion extends PersistentAction {}
  createModelSchema(FirstVersion, propsOf({ ...fields, ...earlier.fields }));
  const upgrade = (record: Persistable) => earlier.upgrade(record as unknown as ActionRecord<F>);
  return [
    { version: 1, schema: FirstVersion },
    { version: 2, upgrade },
  ];
}

/** For descriptions: empty when the record does not hold all that the text tells. */
export const tell = (parts: TemplateStringsArray, ...values: unknown[]): string =>
  values.includes(undefined) ? '' : String.raw({ raw: parts }, ...values);

export const untitledWhenEmpty = (name: string): string => name || 'untitled';
