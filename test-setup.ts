// Class decorators note their fields here; Node.js 20 and today's browsers do not define it yet.
(Symbol as { metadata?: symbol }).metadata ??= Symbol.for('Symbol.metadata');
