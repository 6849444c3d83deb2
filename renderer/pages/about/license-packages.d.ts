/** Written by the build. */
declare module 'virtual:license-packages' {
  export const licensePackages: import('../../../scripts/license-packages').LicensePackage[];
}
