import { startPanel } from '../panel/panel';

const [secure, plain] = await Promise.all([
  startPanel({ https: true, entrance: '5c1ab07d3e' }),
  startPanel(),
]);

/** The credentials of two panels that end with the trial, and one whose login fails. */
export const trialPanels = [
  secure.credential('香港生产机'),
  plain.credential('内网测试机'),
  secure.credential('香港生产机（旧密码）', { password: 'outdated' }),
];
