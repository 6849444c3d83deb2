/** Addresses that differ from one installation to the next. Empty: not decided yet. */
export const DEFAULT_SETTINGS = {
  /** Answers the published versions of every component under /versions. */
  versionServiceOrigin: '',
  /** Serves the install and uninstall scripts that nodes run. */
  installScriptOrigin: '',
  websiteUrl: '',
  documentationUrl: '',
  termsUrl: '',
  iconLicenceUrl: '',
  downloadPageUrl: '',
};

export type Settings = typeof DEFAULT_SETTINGS;
export type SettingName = keyof Settings;
