// What the compiler needs to know of the world of a plug-in, beside the language itself.

// biome-ignore-start lint/suspicious/noExplicitAny: plug-ins may be written without types
declare const module: { exports: any };
declare const exports: any;
declare function require(name: string): any;
// biome-ignore-end lint/suspicious/noExplicitAny: as above

declare module 'zorbel-sys';
declare module 'zorbel-enums';
declare module 'Calculations';
declare module 'CalculationApi';
