/*
 * Joins the category lists into one sorted array when the module loads, and answers every lookup
 * from it. The spread makes a new array, so sorting leaves the category lists as they were.
 * Callers share the same array, and an id that matches nothing gives null.
 */
import { AI_APPS } from './templates/ai';
import { DATABASE_APPS } from './templates/databases';
import { MEDIA_APPS } from './templates/media';
import { NETDISK_APPS } from './templates/netdisks';
import { OPERATIONS_APPS } from './templates/operations';
import { RUNTIME_APPS } from './templates/runtimes';
import { SITE_APPS } from './templates/sites';
import { UTILITY_APPS } from './templates/utilities';
import type { AppTemplate, AppType } from './types';

const TYPES: readonly AppType[] = [
  { id: 'db', name: '数据库' },
  { id: 'runtime', name: '运行环境' },
  { id: 'site', name: '建站工具' },
  { id: 'netdisk', name: '网盘存储' },
  { id: 'ops', name: '运维管理' },
  { id: 'media', name: '多媒体' },
  { id: 'util', name: '实用工具' },
  { id: 'ai', name: 'AI助手' },
];

/**
 * As 1 or 0 it can be subtracted in the sort: 1 - 0 is positive and puts our own application after
 * another of equal `order`.
 */
const isOwn = (app: AppTemplate) => Number(app.id.startsWith('kivoran-'));

/** By `order`; among equals by id, our own applications last. */
const APPS: readonly AppTemplate[] = [
  ...DATABASE_APPS,
  ...RUNTIME_APPS,
  ...SITE_APPS,
  ...NETDISK_APPS,
  ...OPERATIONS_APPS,
  ...MEDIA_APPS,
  ...UTILITY_APPS,
  ...AI_APPS,
].sort((a, b) => a.order - b.order || isOwn(a) - isOwn(b) || (a.id < b.id ? -1 : 1));

export const listApps = () => APPS;

export const listTypes = () => TYPES;

export const getAppTemplate = (appId?: string | null) => APPS.find(({ id }) => id === appId) ?? null;
