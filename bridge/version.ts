/*
 * Declares two requests, one for a component's version and one for the platform; the type of
 * component names is derived from the array, so a name added there is accepted by the type as
 * well.
 */
import { request } from './declare';

export const COMPONENT_TYPES = ['desktop', 'l2', 'monitor', 'node', 'qel', 'vmnode'] as const;
export type ComponentType = (typeof COMPONENT_TYPES)[number];

export interface ComponentVersion {
  version: string;
  build_date: string;
  build_date_formatted: string;
}

export const version = {
  versionCheck: request<(type: ComponentType) => ComponentVersion>('version:check'),
  versionPlatform: request<() => NodeJS.Platform>('version:platform'),
};
