// `npm run peers`: a console on a throw-away profile, with stand-in node agents and an L2 master.
import { root } from './run.mjs';
import { installPackages } from './setup.mjs';

installPackages();
const { runnerImport } = await import('vite');
await runnerImport(`${root}/test/peers/fleet/by-hand.ts`, {
  root,
  configFile: false,
  resolve: { alias: { '@bridge': `${root}/bridge` } },
});
