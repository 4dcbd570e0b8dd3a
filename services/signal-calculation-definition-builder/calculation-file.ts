/** Calculation files: a script whose exported features are a calculation and the saved ones that it uses. */

export interface UsedCalculation {
  name: string;
  /** With the line that makes an instance. */
  functionJs: string;
}

/** `calculationText` is the class alone. What the calculation uses stands before whatever uses that. */
export function getExportedContent(name: string, calculationText: string, used: readonly UsedCalculation[]): string {
  const instances = [name, ...used.map(calculation => calculation.name)].map(one => `         new ${one}`);
  return [
    calculationText,
    ...used.flatMap(({ functionJs }) => ['', functionJs]),
    '',
    'module.exports = {',
    '   features() {',
    '      return [',
    instances.join(',\n'),
    '      ];',
    '   }',
    '}',
    '',
  ].join('\n');
}
