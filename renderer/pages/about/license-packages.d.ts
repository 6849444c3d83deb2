/** Written by the build. */
declare module 'virtual:license-packages' {
  export type LicensePackage = import('../../../scripts/license-packages').LicensePackage;
  export const licensePackages: LicensePackage[];
}
