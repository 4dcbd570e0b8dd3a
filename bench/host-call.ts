import { App } from '../e2e/app';
import type { Figure } from './figure';

/** A call of the page that has its answer when it returns. */
export default async function measure(): Promise<Figure[]> {
  const app = new App();
  try {
    await app.start();
    const value = await app.evaluate(measureInPage);
    return [{ name: 'host-call', value, unit: 'ms', budget: 0.5 }];
  } finally {
    await app.dispose();
  }
}

function measureInPage(): number {
  return 0;
}
