// Readers of a site's JSON texts. Whatever a text holds, they return a value of the promised shape.
import { safeParse } from '@/lib/json';
import type { RedirectRule, SiteRateLimit, SiteRoute } from './types';

type FieldText = string | null | undefined;
/** Whatever keys it has: some may be unknown here. */
export type Loose = Record<string, unknown>;

export const isObject = (value: unknown): value is Loose =>
  typeof value === 'object' && value !== null && !Array.isArray(value);
const textOf = (value: unknown) => (typeof value === 'string' ? value : '');
const numberOf = (value: unknown) => Number(value) || 0;
const objectsIn = (value: unknown) => (Array.isArray(value) ? value.filter(isObject) : []);

export const textsIn = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((entry) => typeof entry === 'string') : [];

/** The domains or the blacklist. */
export const parseTexts = (text: FieldText): string[] => textsIn(safeParse(text));

/** What a route lacks is empty. */
export function readRoute(stored: Loose): SiteRoute {
  const health = isObject(stored.health) ? stored.health : {};
  return {
    path: textOf(stored.path),
    backend: textOf(stored.backend),
    backends: textsIn(stored.backends),
    policy: textOf(stored.policy),
    hostHeader: textOf(stored.hostHeader),
    health: { uri: textOf(health.uri), interval: textOf(health.interval), timeout: textOf(health.timeout) },
  };
}

export const storedRoutes = (text: FieldText): Loose[] => objectsIn(safeParse(text));
export const parseRoutes = (text: FieldText) => storedRoutes(text).map(readRoute);

export const parseRedirects = (text: FieldText): RedirectRule[] =>
  objectsIn(safeParse(text)).map((rule) => ({
    ...rule,
    path: textOf(rule.path),
    url: textOf(rule.url),
    code: numberOf(rule.code) || 301,
  }));

/** The stored settings, also when they are switched off; what they lack is 0 or empty. */
export function parseRateSettings(text: FieldText): SiteRateLimit | undefined {
  const stored = safeParse(text);
  if (!isObject(stored)) return undefined;
  return {
    enabled: Boolean(stored.enabled),
    site: numberOf(stored.site),
    ip: numberOf(stored.ip),
    pow_trigger: numberOf(stored.pow_trigger),
    pow_unverified_limit: numberOf(stored.pow_unverified_limit),
    pow_difficulty: numberOf(stored.pow_difficulty),
    pow_window: textOf(stored.pow_window),
    pow_protection: textOf(stored.pow_protection),
  };
}

/** The domains on one line; a text that holds no list is shown as it is. */
export function formatDomains(text: FieldText): string {
  const stored = safeParse(text);
  return Array.isArray(stored) ? textsIn(stored).join(', ') : (text ?? '');
}
