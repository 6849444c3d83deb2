/** The built-in version: the footer, the about page and the update drawer show the same. */
export { version as appVersion } from '../../package.json';
