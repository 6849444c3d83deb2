// `npm run peers`: starts stand-in node agents and an L2 master and registers them in the console that runs here.
import { runnerImport } from 'vite';
import { root } from './setup.mjs';

const { module } = await runnerImport(`${root}/test/peers/fleet/by-hand.ts`, {
  root,
  configFile: false,
  resolve: { alias: { '@bridge': `${root}/bridge` } },
});
await module.run(process.argv.slice(2));
