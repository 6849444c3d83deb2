import { EventEmitter } from 'node:events';

const PERIOD = 2000;
/** Far more than a busy program is late. */
const SLEEP = 10_000;

/** Tells only that the computer has woken up, by the time that a timer has lost. */
export const powerMonitor = new EventEmitter();

powerMonitor.once('newListener', () => {
  let last = Date.now();
  setInterval(() => {
    const sinceLast = Date.now() - last;
    last += sinceLast;
    if (sinceLast > SLEEP) powerMonitor.emit('resume');
  }, PERIOD).unref();
});
