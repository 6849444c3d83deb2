// `npm run peers`: a console on a throw-away profile, with stand-ins for its nodes and for every service.
import { root } from './run.mjs';
import { installPackages } from './setup.mjs';

installPackages();
const { runnerImport } = await import('vite');
await runnerImport(`${root}/test/peers/trial/run.ts`, {
  root,
  configFile: false,
  resolve: { alias: { '@bridge': `${root}/bridge` } },
});
