/*
 * Checks the way of the rate limit from stored text to form and back, and which preset a set of
 * values counts as. `activeRateLimit` shows the stored values, while `parseRateLimit` fills gaps
 * for editing, and several cases rest on that difference.
 */
import { expect, test } from 'vitest';
import { activeRateLimit, applyPreset, buildPayload, parseRateLimit } from './rateLimit';

/**
 * The strict preset in its stored form, where 5 minutes are written `5m`.
 */
const STRICT = {
  enabled: true,
  site: 3000,
  ip: 20,
  pow_trigger: 200,
  pow_unverified_limit: 3,
  pow_difficulty: 20,
  pow_window: '5m',
  pow_protection: '15m',
};
const strictWith = (changes: object) => JSON.stringify({ ...STRICT, ...changes });

// `300s` is not read as 5 minutes but falls back to 10, so it no longer matches. The relaxed row
// matches in spite of its difficulty of 20, since without a challenge only the rates are compared.
test.each([
  [{}, 'strict'],
  [{ pow_window: '300s' }, 'custom'],
  [{ pow_difficulty: 18 }, 'custom'],
  [{ site: undefined }, 'custom'],
  [{ site: 5000, ip: 500, pow_trigger: 0 }, 'relaxed'],
  [{ site: 5000, ip: 500 }, 'custom'],
  [{ enabled: false }, undefined],
])('the strict preset with %j counts as %s', (changes, preset) => {
  expect(activeRateLimit(strictWith(changes))?.preset).toBe(preset);
});

// The untouched form is labelled moderate whatever its site rate; once saved, 2000 differs from
// the preset's 4000.
test.each([
  [4000, 'moderate'],
  [2000, 'custom'],
])('the untouched form that starts at %d is saved so, and then counts as %s', (site, preset) => {
  const form = parseRateLimit('null', site);
  expect(form.preset).toBe('moderate');
  expect(buildPayload(form)).toBe('null');
  expect(activeRateLimit(buildPayload({ ...form, enabled: true }))).toMatchObject({ site, preset });
});

test('what the stored settings lack is filled in for the form alone', () => {
  // Neither duration is usable: `0m` gives zero and `1h` is not in minutes, so both become 10.
  const text = '{"enabled":true,"pow_window":"0m","pow_protection":"1h"}';
  expect(activeRateLimit(text)).toMatchObject({ site: 0, ip: 0 });
  expect(buildPayload({ ...parseRateLimit(text, 4000), powEnabled: true })).toBe(
    '{"enabled":true,"site":2000,"ip":100,"pow_trigger":1000,"pow_unverified_limit":10,"pow_difficulty":20,"pow_window":"10m","pow_protection":"10m"}',
  );
});

test('settings that are switched off keep their values, also a difficulty that is not offered', () => {
  const form = parseRateLimit(strictWith({ enabled: false, pow_difficulty: 19 }), 4000);
  expect(form.enabled).toBe(false);
  expect(buildPayload({ ...form, enabled: true })).toBe(strictWith({ pow_difficulty: 19 }));
});

test('a preset replaces the values, "custom" keeps them, and a challenge that is off saves none', () => {
  const form = parseRateLimit(strictWith({}), 4000);
  applyPreset(form, 'relaxed');
  // Switching to custom must leave the relaxed values in place, which the payload below proves.
  applyPreset(form, 'custom');
  expect(form.preset).toBe('custom');
  expect(buildPayload(form)).toBe(
    '{"enabled":true,"site":5000,"ip":500,"pow_trigger":0,"pow_unverified_limit":0,"pow_difficulty":0,"pow_window":"","pow_protection":""}',
  );
});
