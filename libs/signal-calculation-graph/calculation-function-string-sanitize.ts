/** Names and texts as they may stand in a calculation text. */

/** No text of the program is a valid name there that has other characters, or begins with a digit. */
export const getSanitizedClassName = (name: string): string =>
  name.replace(/[^A-Za-z0-9_]/g, '_').replace(/^(?=[0-9])/, '_');
export const getSanitizedVariableName = getSanitizedClassName;

/** Inputs have one more underscore, which keeps them apart from the arguments of functions. */
export const makeValidJsVariableName = (name: string, isInput = false): string =>
  (isInput ? '_' : '') + getSanitizedClassName(name);

/** Despite its name, true for a clean text. */
export const hasInvalidCharacters = (text: string): boolean => /^[A-Za-z0-9/_]*$/.test(text);

const kEscapes: Readonly<Record<string, string>> = { '\\': '\\\\', "'": "\\'", '\r': '\\r', '\n': '\\n' };

/** For a literal between single quotes. */
export const escapeJsString = (text: string): string => text.replace(/[\\'\r\n]/g, found => kEscapes[found] ?? found);

/** The name itself when it is free, else name_1_, name_2_, … */
export function generateUniqueVarName(name: string, existing: readonly string[]): string {
  if (name && !existing.includes(name)) return name;
  for (let number = 1; ; number++) {
    const candidate = `${name}_${number}_`;
    if (!existing.includes(candidate)) return candidate;
  }
}

/** The names that are taken in one text, those of nodes findable by node. */
export class VariableNames {
  private readonly ofNodes = new Map<object, string>();
  private readonly plain: string[];

  constructor(reserved: readonly string[] = []) {
    this.plain = [...reserved];
  }

  get names(): string[] {
    return [...this.ofNodes.values(), ...this.plain];
  }
  /** Answers the name made unique. */
  add(name: string, node?: object): string {
    const unique = generateUniqueVarName(name, this.names);
    if (node) this.ofNodes.set(node, unique);
    else this.plain.push(unique);
    return unique;
  }
  get(node: object): string | undefined {
    return this.ofNodes.get(node);
  }
}
