import { defineConfig } from 'vitest/config';
import { aliases } from './aliases.ts';

const shared = { resolve: { alias: aliases }, oxc: { target: 'es2022' as const } };

export default defineConfig({
  ...shared,
  test: {
    projects: [
      {
        ...shared,
        test: {
          name: 'unit',
          // A busy machine must not fail a test that is only slow there.
          testTimeout: 30_000,
          include: ['{app,engine,shell,libs,services,modules,plugins}/**/*.test.{ts,tsx}'],
          setupFiles: ['./test-setup.ts'],
        },
      },
      {
        ...shared,
        test: {
          name: 'e2e',
          include: ['e2e/**/*.test.ts'],
          testTimeout: 60_000,
          hookTimeout: 60_000,
          maxWorkers: 3,
          // After the others, which would take the time that the real program needs.
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
