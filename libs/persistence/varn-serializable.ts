import { type DataType, isPropSchema, type PropSchema } from 'libs/serialiser/model-schema';
import { primitive } from 'libs/serialiser/primitive';
import { type MemberDeclaration, serializable } from 'libs/serialiser/serializable';

export interface StoredMemberOptions {
  /** Which saves write the member: settings-only ones skip "data". "setting" unless given. */
  dataType?: DataType;
  /** Names under which earlier versions stored the member. */
  previousNames?: readonly string[];
}

/** Declares a stored member: of plain values, or in the form given first. */
export function varnSerializable(options?: StoredMemberOptions): MemberDeclaration;
export function varnSerializable(type: PropSchema, options?: StoredMemberOptions): MemberDeclaration;
export function varnSerializable(
  typeOrOptions: PropSchema | StoredMemberOptions = {},
  optionsOfType: StoredMemberOptions = {},
): MemberDeclaration {
  const [type, options] = isPropSchema(typeOrOptions) ? [typeOrOptions, optionsOfType] : [primitive(), typeOrOptions];
  type.dataType = options.dataType ?? 'setting';
  type.previousNames = options.previousNames ?? [];
  return serializable(type);
}
