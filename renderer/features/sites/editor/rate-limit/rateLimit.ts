/*
 * Converts the stored text of a site's rate limit into values for display or for a form, and a
 * form back into text. Reading goes through `parseRateSettings` and `valuesOf`, which turns
 * durations into minutes and derives whether the challenge is on. The preset is not stored:
 * `detectPreset` finds it again by comparing values. `applyPreset` changes the form in place, and
 * `buildPayload` writes it out.
 */
import type { TagInfo } from '@/lib/tags';
import { parseRateSettings } from '../../fields';
import type { SiteRateLimit } from '../../types';

type PresetKey = 'relaxed' | 'moderate' | 'strict' | 'custom';

/** Rates are requests a second; "pow" is the proof-of-work challenge. */
export interface RateValues {
  site: number;
  ip: number;
  /**
   * Not stored as such: a trigger above 0 means on, and `buildPayload` writes a trigger of 0 for
   * off.
   */
  powEnabled: boolean;
  pow_trigger: number;
  pow_unverified_limit: number;
  pow_difficulty: number;
  pow_window_minutes: number;
  pow_protection_minutes: number;
}

interface RateLimitForm extends RateValues {
  enabled: boolean;
  preset: PresetKey;
}

const PRESETS: Record<Exclude<PresetKey, 'custom'>, RateValues> = {
  relaxed: {
    site: 5000,
    ip: 500,
    powEnabled: false,
    pow_trigger: 0,
    pow_unverified_limit: 0,
    pow_difficulty: 18,
    pow_window_minutes: 10,
    pow_protection_minutes: 10,
  },
  moderate: {
    site: 4000,
    ip: 100,
    powEnabled: true,
    pow_trigger: 1000,
    pow_unverified_limit: 10,
    pow_difficulty: 18,
    pow_window_minutes: 10,
    pow_protection_minutes: 10,
  },
  strict: {
    site: 3000,
    ip: 20,
    powEnabled: true,
    pow_trigger: 200,
    pow_unverified_limit: 3,
    pow_difficulty: 20,
    pow_window_minutes: 5,
    pow_protection_minutes: 15,
  },
};

export const presetOptions: Record<PresetKey, TagInfo & { hint: string }> = {
  relaxed: { label: '宽松', hint: '高 QPS，无 PoW', tag: 'success' },
  moderate: { label: '适中', hint: '中 QPS，启用 PoW', tag: 'primary' },
  strict: { label: '严格', hint: '低 QPS，强 PoW', tag: 'danger' },
  custom: { label: '自定义', hint: '手动配置所有参数', tag: 'warning' },
};

/**
 * Reads whole minutes only. `15m` gives 15, while `300s`, an empty text and `0m` give the
 * fallback, the last because `||` also replaces a zero.
 */
const parseDurationMinutes = (text: string, fallback: number) =>
  Number(/^(\d+)m$/.exec(text)?.[1]) || fallback;

function valuesOf({ pow_window, pow_protection, ...others }: SiteRateLimit): RateValues {
  return {
    ...others,
    powEnabled: others.pow_trigger > 0,
    pow_window_minutes: parseDurationMinutes(pow_window, 10),
    pow_protection_minutes: parseDurationMinutes(pow_protection, 10),
  };
}

/**
 * Walks the keys of the preset, not those of the values, which may carry more, such as `enabled`.
 */
function detectPreset(values: RateValues): PresetKey {
  const matches = (preset: RateValues) => {
    // Without a challenge its details have no effect, so leftovers in them must not turn relaxed
    // into custom.
    const compared = preset.powEnabled ? Object.keys(preset) : ['site', 'ip', 'powEnabled'];
    return (compared as (keyof RateValues)[]).every((name) => values[name] === preset[name]);
  };
  const [key = 'custom'] = Object.entries(PRESETS).find(([, preset]) => matches(preset)) ?? [];
  return key as PresetKey;
}

export type ActiveRateLimit = RateValues & { preset: PresetKey };

/** The stored values as they are, while the protection is on. */
export function activeRateLimit(text: string): ActiveRateLimit | undefined {
  const stored = parseRateSettings(text);
  if (!stored?.enabled) return undefined;
  const values = valuesOf(stored);
  return { ...values, preset: detectPreset(values) };
}

/**
 * `site` has to follow the spread to override the preset's 4000. The label stays moderate even for
 * a default of 2000.
 */
const defaultForm = (site: number): RateLimitForm => ({
  ...PRESETS.moderate,
  site,
  enabled: false,
  preset: 'moderate',
});

/** What the stored settings lack is filled in, so that switching the challenge on starts from usable values. */
export function parseRateLimit(text: string, defaultSiteRate: number): RateLimitForm {
  const stored = parseRateSettings(text);
  if (!stored) return defaultForm(defaultSiteRate);
  // `||` replaces zeros as well as gaps. `powEnabled` comes from the stored trigger, before the
  // filling: a stored trigger of 0 shows 1000 in the form, yet the challenge stays off.
  const values = {
    ...valuesOf(stored),
    site: stored.site || 2000,
    ip: stored.ip || 100,
    pow_trigger: stored.pow_trigger || 1000,
    pow_unverified_limit: stored.pow_unverified_limit || 10,
    pow_difficulty: stored.pow_difficulty || 20,
  };
  // The preset is judged by the filled values, so that it agrees with what the form shows.
  return { ...values, enabled: stored.enabled, preset: detectPreset(values) };
}

/** The custom settings start from the values that were shown before. */
export function applyPreset(form: RateLimitForm, preset: PresetKey): void {
  // `Object.assign` ignores the `false` that custom yields, so only the label changes. No preset
  // holds `enabled`, so the switch keeps its position.
  Object.assign(form, { preset }, preset !== 'custom' && PRESETS[preset]);
}

export function buildPayload(form: RateLimitForm): string {
  // Switching off stores no values at all; the next `parseRateLimit` of this text starts from the
  // default form.
  if (!form.enabled) return 'null';
  const { site, ip, powEnabled } = form;
  return JSON.stringify({
    enabled: true,
    site,
    ip,
    pow_trigger: powEnabled ? form.pow_trigger : 0,
    pow_unverified_limit: powEnabled ? form.pow_unverified_limit : 0,
    pow_difficulty: powEnabled ? form.pow_difficulty : 0,
    pow_window: powEnabled ? `${form.pow_window_minutes}m` : '',
    pow_protection: powEnabled ? `${form.pow_protection_minutes}m` : '',
  } satisfies SiteRateLimit);
}
