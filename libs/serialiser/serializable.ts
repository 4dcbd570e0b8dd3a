/*
 * Enters decorated members in the props that belong to their class's metadata; both ways of
 * writing the decorator end in `declareMember`, which the bare one calls at once and the one with
 * a type through the function it returns.
 */
import { invariant } from './invariant';
import { encodePropNameLookupAsKey } from './member-keys';
import { declaredProps, isPropSchema, type PropSchema } from './model-schema';
import { primitive } from './primitive';

export type MemberContext = ClassAccessorDecoratorContext | ClassFieldDecoratorContext;
export type MemberDeclaration = (value: unknown, context: MemberContext) => void;

/**
 * Declares a stored member that only complete saves write: `@serializable accessor count = 0`, or with the form in
 * which it is stored, `@serializable(list(object(Point))) accessor points: Point[] = []`.
 */
export function serializable(type: PropSchema | true): MemberDeclaration;
export function serializable(value: unknown, context: MemberContext): void;
export function serializable(typeOrValue: unknown, context?: MemberContext): MemberDeclaration | undefined {
  if (context) {
    declareMember(primitive(), context);
    return undefined;
  }
  invariant(typeOrValue !== undefined, 'too few arguments. Please use @serializable as property decorator');
  const type = typeOrValue === true ? primitive() : typeOrValue;
  invariant(isPropSchema(type), 'incorrect usage of @serializable decorator');
  return (_value, memberContext) => declareMember(type, memberContext);
}

function declareMember(type: PropSchema, context: MemberContext): void {
  const { name } = context;
  // Saving reads `object[key]` from an instance under a text key, which symbols, static and
  // private members cannot offer.
  invariant(
    typeof name === 'string' && !context.static && !context.private,
    'incorrect usage of @serializable decorator',
  );
  const props = declaredProps(context.metadata);
  props[name] = type;
  // Earlier names share the schema under encoded keys, which writing skips, so only the current
  // name is stored.
  for (const previous of type.previousNames ?? []) props[encodePropNameLookupAsKey(previous, name)] = type;
}
