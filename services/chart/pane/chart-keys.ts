/**
 * The keys that the chart has for itself, whatever modifiers are held with them: as key events name their places, and as
 * shortcuts name them. `chart-keyboard.tsx` says what they do.
 */
export const kChartKeys = { ArrowLeft: 'Left', ArrowRight: 'Right', Equal: '=', Minus: '-' } as const;

export const isChartKey = (keyCode: string): boolean => (Object.values(kChartKeys) as string[]).includes(keyCode);
