import type { LicensePackage } from '../../../scripts/license-packages';

/** The packages whose name or licence contains the keyword, whatever its letter case. */
export function filterPackages(packages: readonly LicensePackage[], keyword: string) {
  const wanted = keyword.trim().toLowerCase();
  return packages.filter(
    ({ name, license }) => name.toLowerCase().includes(wanted) || license.toLowerCase().includes(wanted),
  );
}
