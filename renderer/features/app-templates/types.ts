import type { IconDefinition } from '@fortawesome/fontawesome-common-types';
import type { SimpleIcon } from 'simple-icons';

export interface AppType {
  id: string;
  name: string;
}

/** A setting that the editor shows by itself, and whose value joins the environment under `key`. */
export interface AppTemplateField {
  key: string;
  /** The key is shown when there is none. */
  label?: string;
  /** "password", "number" or "select"; anything else is plain text. */
  type?: string;
  /** A password that is drawn anew each time the template is loaded. */
  autoGenerate?: boolean;
  required?: boolean;
  description?: string;
  default?: string | number | boolean;
  options?: readonly string[];
}

export interface AppTemplatePort {
  containerPort: string;
  hostIp: string;
  /** Empty: the node assigns one, anew at each start. */
  hostPort: string;
}

/** A complete preset for one container. Every reader gets the same record, so copy what is to be changed. */
export type AppTemplate = Readonly<{
  /** Containers carry it in their label "appstore-id", so it never changes. */
  id: string;
  order: number;
  name: string;
  description: string;
  typeId: string;
  /** The slug of a brand glyph, or empty. */
  icon: string;
  /** Empty: the editor generates one. Other pages find the services by these names. */
  containerName: string;
  nameLocked: boolean;
  /** The first is the editor's initial choice. With none, the operator has to name one. */
  images: readonly string[];
  network: string;
  networkMode: '' | 'host';
  /** Empty keeps the image's own. */
  command: string;
  runAsRoot: boolean;
  ports: readonly Readonly<AppTemplatePort>[];
  /** Paths inside the container; the node keeps their data under data/www/{container name}. */
  volumes: readonly string[];
  /** Mounts the container's whole folder of the node at the one volume. */
  rootMount: boolean;
  env: readonly Readonly<{ key: string; value: string }>[];
  fields: readonly Readonly<AppTemplateField>[];
  detail: string;
  notice: string;
  /** Each as key=value. */
  labels?: readonly string[];
  /** Files that the node copies out of the image at the first installation. */
  initFiles?: readonly string[];
}>;

export type AppIconRef = { type: 'si'; data: SimpleIcon } | { type: 'fa'; data: IconDefinition };
