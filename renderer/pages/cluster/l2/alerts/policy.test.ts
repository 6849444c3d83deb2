/*
 * Checks how a stored policy is completed: field by field from the defaults, and with the rules of
 * a present policy only where the stored one has none.
 */
import { expect, test } from 'vitest';
import { completePolicy } from './policy';

test('what is missing or null takes its default, while false and 0 are values', () => {
  // The 0 for cpu stays, the null for disk becomes 90, and the null rule is filled in whole.
  const rules = { node_offline: { enabled: false }, resource_high: { cpu: 0, disk: null }, cert_error: null };
  expect(completePolicy({ enabled: null, recipients: null, cooldown: 0, rules })).toEqual({
    enabled: false,
    recipients: [],
    cooldown: 0,
    daily_limit: 50,
    rules: {
      node_offline: { enabled: false },
      probe_failed: { enabled: true, threshold: 3 },
      resource_high: { enabled: true, cpu: 0, memory: 90, disk: 90 },
      sync_timeout: { enabled: true },
      cert_error: { enabled: true },
    },
  });
});

test('the present rules stay only when the stored policy has none at all', () => {
  const present = completePolicy({ cooldown: 30, rules: { probe_failed: { threshold: 7 } } });
  expect(completePolicy({}, present)).toMatchObject({ cooldown: 10, rules: present.rules });
  // An empty rules object still counts as stored, so the present threshold of 7 gives way to the
  // initial 3.
  expect(completePolicy({ rules: {} }, present).rules.probe_failed.threshold).toBe(3);
});
