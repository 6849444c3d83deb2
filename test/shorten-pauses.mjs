// Loaded into a console that a test has started: it then gives other servers no half minute to keep up.
import { syncBuiltinESMExports } from 'node:module';
import timers from 'node:timers/promises';

const { setTimeout } = timers;
timers.setTimeout = (milliseconds = 0, ...rest) => setTimeout(Math.min(milliseconds, 100), ...rest);
syncBuiltinESMExports();
