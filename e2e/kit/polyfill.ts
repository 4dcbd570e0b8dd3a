// Class decorators note their fields here; it has to be there before the first of them.
(Symbol as { metadata?: symbol }).metadata ??= Symbol.for('Symbol.metadata');
