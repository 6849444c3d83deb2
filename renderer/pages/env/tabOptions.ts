// What the table of kinds tells the tabs that several kinds share. Hints are marked up as for `HintText`.

export interface OverviewOptions {
  /** What the operator can do with a managed container. */
  managedText: string;
  initHint: string;
  /** A row for the runtime's version, and the member of the status that holds it. */
  version?: { label: string; field: 'pythonVersion' };
}

export interface CommandPreset {
  label: string;
  command: string;
}

export interface ConfigOptions {
  startHint: string;
  startPlaceholder: string;
  /** What runs a script of package.json, such as "npm run". */
  scriptRunner?: string;
  presets?: CommandPreset[];
  /** For a kind that is compiled: the texts of the build command. */
  build?: { hint: string; placeholder: string };
  /** A saved start command has the page's list read again. */
  reportsStartCommand?: boolean;
}

export interface Mirror {
  title: string;
  hint?: string;
  placeholder: string;
  emptyWarning: string;
  savedText: string;
  subpath: string;
  /** The member of the request that holds the address. */
  bodyKey: string;
  /** The member of the reply that holds the presets. */
  listKey: string;
  saveTimeout?: number;
}

/** Subpaths of the agent. */
export interface PackagePaths {
  list: string;
  init: string;
  install: string;
  uninstall: string;
}

export interface PackageOptions {
  /** The package manager's command. */
  tool: string;
  paths: PackagePaths;
  mirror: Mirror;
  /** Packages for the placeholder of the install field. */
  examples: string;
  tip?: string;
}
