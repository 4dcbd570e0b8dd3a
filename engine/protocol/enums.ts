/** The numbers that scripts, engine and plug-ins share. */
export * from './enums/annotations';
export * from './enums/data';
export * from './enums/hardware';
export * from './enums/sampling';
export * from './enums/time';
