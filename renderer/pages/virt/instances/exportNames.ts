/** How the agent ends the name of an export: web-20250101-120000.tar.gz */
const STAMP = /-\d{8}-\d{6}\.tar\.gz$/i;
const ARCHIVE = /\.tar\.gz$/i;

export const isBackup = (file: string) => ARCHIVE.test(file);

export const suggestName = (file: string) => file.replace(STAMP.test(file) ? STAMP : ARCHIVE, '');

/** The stamp tells an export of "web" from one of "web-01". */
export const isExportOf = (instance: string, file: string) =>
  STAMP.test(file) ? suggestName(file) === instance : file.startsWith(`${instance}-`);
