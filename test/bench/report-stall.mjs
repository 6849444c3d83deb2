// Preloaded into the console's main process. On SIGUSR2 it appends its longest stall since the last one, in milliseconds.
import { appendFileSync } from 'node:fs';
import { monitorEventLoopDelay } from 'node:perf_hooks';

const RESOLUTION = 2;
const delay = monitorEventLoopDelay({ resolution: RESOLUTION });
delay.enable();
process.on('SIGUSR2', () => {
  appendFileSync(String(process.env.STALL_FILE), `${delay.max / 1e6 - RESOLUTION}\n`);
  delay.reset();
});
