declare const kFound: unique symbol;

/**
 * A text for the program, and for the compiler the type of what is found under it. Written once, beside the text:
 * `const kChartViewId = 'Chart' as IdOf<ChartAccess>`.
 */
export type IdOf<Found> = string & { readonly [kFound]?: Found };
