import { describe, expect, it } from 'vitest';
import { calculations, compute, RecordedSignal } from '../testing/recorded-signals';
import { type CalculationFile, type CalculationInstance, kCallableFunctions, runCalculationText } from './run-text';

const kExample = `class My_Calc {
   constructor() {
      this.name = 'My_Calc';

      this.type = 'Channel Calculation Function';

      this.inputs = [
         { name: 'Source', type: 'source', graphPos: { x: 40, y: 60 } },
      ];
      this.outputs = [
         { name: 'Output', graphPos: { x: 440, y: 60 } },
      ];

   }

   apply(params, Calculations) {
      const _Source = params[0];
      const Source = _Source;
      const Factor = 2;
      const Scale = Calculations.Scale(Source, Factor);
      Scale.___metadata___ = {
         x: 240, y: 50
      }


      return {
         Output: Scale['Result']
      };
   }
}
new My_Calc;`;

/** As the catalogue does it: a result is also its own member "Result". */
const named = new Proxy(
  {},
  {
    get:
      (_target, name) =>
      (...args: unknown[]) => {
        const result = calculations[name as string](...args) as unknown as Record<string, unknown>;
        result.Result = result;
        return result;
      },
  },
);

function makeText(body: string, members = ''): string {
  return `class A {\n constructor() { this.name = 'A'; this.inputs = []; ${members} }\n apply(params, Calculations) {\n${body}\n}\n}\nnew A;`;
}
const run = (text: string) => runCalculationText(text) as CalculationInstance;

it('runs what the diagram editor writes', () => {
  const calculation = run(kExample);
  expect(calculation).toMatchObject({
    name: 'My_Calc',
    inputs: [{ name: 'Source', type: 'source', graphPos: { x: 40, y: 60 } }],
    outputs: [{ name: 'Output' }],
  });
  const source = new RecordedSignal([1, 2, 4, 8, 16], 10).handle;
  const { Output } = calculation.apply([source], named);
  expect(Output).toMatchObject({ ___metadata___: { x: 240, y: 50 }, defaultOutputName: 'ECG scaled' });
  expect(compute(Output)).toEqual([2, 4, 8, 16, 32]);
  expect(run(`${calculation.classText}\nnew My_Calc`).classText).toBe(calculation.classText);
});

it('reads every kind of value as it was written', () => {
  const description = 'a `quoted` \\ ${text}\nof two lines';
  const written = description.replace(/[\\`]|\$\{/g, '\\$&');
  const members = `this.description = \`${written}\`; this.x = [-1.5, 1e21, -Infinity, NaN, undefined, 'it\\'s', { 'a b': true, constructor: null }];`;
  expect(run(makeText('return {};', members))).toMatchObject({
    description,
    x: [-1.5, 1e21, Number.NEGATIVE_INFINITY, Number.NaN, undefined, "it's", { 'a b': true, constructor: null }],
  });
});

it('reads a calculation file, and a class alone as nothing', () => {
  const other = kExample.replaceAll('My_Calc', 'Other').replace(/;$/, '');
  const alone = kExample.replace('\nnew My_Calc;', '');
  const exported = 'module.exports = {\n   features() {\n      return [\n new My_Calc,\n new Other\n ];\n   }\n}\n';
  const file = runCalculationText(`${alone}\n\n${other}\n\n${exported}`) as CalculationFile;
  expect(file.features().map(({ name }) => name)).toEqual(['My_Calc', 'Other']);
  expect(runCalculationText(alone)).toBeUndefined();
});

it.each([
  ['const a = params[0].constructor;', 'Line 4, column 11', 'params[0].constructor'],
  ["const x = params[0]; const a = x['__proto__'];", 'Line 4, column 34', "'__proto__'"],
  ['const f = () => 1;', 'column 11', '() => 1'],
  ['while (true) {}', 'column 1', 'while (true) {}'],
  ['const a = `${params}`;', 'column 11', '`${params}`'],
  ["const a = import('x');", 'column 11', "import('x')"],
  ['const a = window;', 'column 11', 'window'],
  ['const a = this;', 'column 11', 'this'],
  ['const a = 1 + 1;', 'column 11', '1 + 1'],
  ['const a = Calculations;', 'column 11', 'Calculations'],
  ["const a = Calculations['Scale'](1);", 'column 11', "Calculations['Scale'](1)"],
  ['const a = Calculations.Scale(...params);', 'column 30', '...params'],
  ['const a = b; const b = 1;', 'column 11', 'b'],
  ['const a = 1; const a = 2;', 'column 20', 'a = 2;'],
  ['const params = 1;', 'column 7', 'params = 1;'],
  ['const undefined = 1;', 'column 7', 'undefined'],
  ['const a = /x/;', 'column 11', '/x/'],
  ['let a = 1;', 'column 1', 'let a = 1;'],
  ['const a = 1; a.b = { x: 1, y: 2 };', 'column 14', 'a.b'],
  ['return { __proto__: 1 };', 'column 10', '__proto__: 1'],
  ['return { get a() { return 1; } };', 'column 10', 'get a() { return 1; }'],
  ['const a = (', 'Line 5, column 1', 'return {};'],
])('refuses %s', (body, place, quote) => {
  const text = makeText(body.startsWith('return') ? body : `${body}\nreturn {};`);
  const refusal = () => runCalculationText(text);
  expect(refusal).toThrow(place);
  expect(refusal).toThrow(`'${quote}`);
});

it.each([
  ['class A extends B {}', "'B'"],
  [kExample.replace('new My_Calc', 'new My_Calc()'), "'new My_Calc()'"],
  [kExample.replace('new My_Calc', 'new Function'), "'Function'"],
  [`${kExample}\nalert(1)`, "'alert(1)'"],
  [kExample.replace('constructor()', 'static constructor()'), "'static constructor()"],
  [kExample.replace("this.type = 'Channel Calculation Function'", 'this.apply = 1'), "'this.apply'"],
  ['', 'end of the text'],
  [`class A { constructor() { this.x = ${'['.repeat(100_000)}`, "'[[[["],
  [' '.repeat(2 ** 20 + 1), 'too long'],
  ['class A { constructor() {} apply(params, Calculations) { return {}; } }\nnew A', "'A' has no name"],
])('refuses a text around the calculation: %.30s', (text, message) => {
  expect(() => runCalculationText(text)).toThrow(message);
});

describe('a text that means harm', () => {
  it('reads neither getters nor what objects inherit', () => {
    const calculation = run(
      makeText(`const a = params[0]; const b = a['secret']; const c = a['constructor']; const d = a['plain'];
return { b: b, c: c, d: d };`),
    );
    const argument = {
      plain: 1,
      get secret(): number {
        throw new Error('read');
      },
    };
    expect(calculation.apply([argument], {})).toEqual({ b: undefined, c: undefined, d: 1 });
  });

  it('reaches functions, not the methods of the object that offers them', () => {
    class Catalogue {
      removed: unknown[] = [];
      remove(name: unknown) {
        this.removed.push(name);
      }
    }
    const catalogue = new Catalogue();
    const calculation = run(makeText("const a = Calculations.remove('Add');\nreturn { a: a };"));
    expect(calculation.apply([], catalogue)).toEqual({ a: undefined });
    expect(catalogue.removed).toEqual([]);
    const offered = Object.assign(catalogue, { [kCallableFunctions]: { remove: () => 'a calculation of this name' } });
    expect(calculation.apply([], offered)).toEqual({ a: 'a calculation of this name' });
    const makesPrograms = run(makeText("return { a: Calculations.constructor('return 1') };"));
    expect(makesPrograms.apply([], {})).toEqual({ a: undefined });
    const binding = new Proxy(() => {}, { get: (target, key) => Reflect.get(target, key)?.bind?.(target) });
    expect(makesPrograms.apply([], binding)).toEqual({ a: undefined });
  });

  it('ends when it calls itself, also where errors are swallowed', () => {
    const calculation = run(
      makeText('const a = Calculations.A(); const b = Calculations.A();\nreturn { a: a, b: b };'),
    );
    const itself = { A: (): unknown => calculation.apply([], itself) };
    expect(() => calculation.apply([], itself)).toThrow('calls itself');
    let calls = 0;
    const functions = {
      A: () => {
        calls++;
        try {
          return calculation.apply([], functions);
        } catch {
          return {};
        }
      },
    };
    expect(() => calculation.apply([], functions)).toThrow('too many functions');
    expect(calls).toBe(10_000);
    expect(run(makeText('return { a: Calculations.B() };')).apply([], { B: () => 1 })).toEqual({ a: 1 });
  });
});

it('says which function is missing', () => {
  const calculation = run(makeText("const Gone = Calculations.Gone(1);\nreturn { a: Gone['Result'] };"));
  expect(() => calculation.apply([], {})).toThrow("'Gone' has no result, because an earlier function is missing.");
});
