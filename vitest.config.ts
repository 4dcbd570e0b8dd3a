import fs from 'node:fs';
import { createRequire } from 'node:module';
import { defineConfig } from 'vitest/config';
import { aliases } from './aliases.ts';

/**
 * Every test file has modules of its own, and each picture or font that they name would be one of them: more than a
 * hundred, which takes a second. So pictures become texts in place, and fonts, which test pages do not know, are left out.
 */
const fewerModules = {
  name: 'fewer-modules',
  enforce: 'pre' as const,
  transform(code: string, id: string) {
    if (id.endsWith('/libs/components/text/fonts.ts')) return 'export {};';
    if (!code.includes(".svg?raw'")) return undefined;
    const { resolve } = createRequire(id);
    return code.replace(
      /^import (\w+) from '(.+\.svg)\?raw';$/gm,
      (_, name, file) => `const ${name} = ${JSON.stringify(fs.readFileSync(resolve(file), 'utf8'))};`,
    );
  },
};

const shared = { resolve: { alias: aliases }, oxc: { target: 'es2022' as const } };

export default defineConfig({
  ...shared,
  test: {
    projects: [
      {
        ...shared,
        plugins: [fewerModules],
        test: {
          name: 'unit',
          // A busy machine must not fail a test that is only slow there.
          testTimeout: 300_000,
          hookTimeout: 300_000,
          retry: process.env.CI ? 1 : 0,
          expect: { poll: { timeout: 30_000 } },
          include: ['{app,engine,shell,libs,services,modules,plugins}/**/*.test.{ts,tsx}'],
          setupFiles: ['./test-setup.ts'],
          // What a test has built (engine/testing/build-thread.ts) is loaded as it is.
          server: { deps: { external: [/\/dist\/[a-z-]+-\d+\//] } },
          // As in the built program. Otherwise every new style has the test page read all of them again.
          env: { SC_DISABLE_SPEEDY: 'false' },
        },
      },
      {
        ...shared,
        test: {
          name: 'e2e',
          include: ['e2e/**/*.test.ts'],
          // Beyond the patience of the single steps, which say what they waited for.
          testTimeout: 240_000,
          hookTimeout: 240_000,
          expect: { poll: { timeout: 60_000 } },
          // These depend on the pace of a whole browser. At home a failure shows at once.
          retry: process.env.CI ? 2 : 0,
          maxWorkers: 3,
          // After the others, which would take the time that the real program needs.
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
