/*
 * Checks when a newly stored content address may replace what the card's box shows. Each case
 * mounts the card with one address, performs its steps and then passes a site with another.
 * Switching views does not count as an edit, but typing does, even when it empties the box.
 */
import { mount } from '@vue/test-utils';
import ElementPlus from 'element-plus';
import { expect, test } from 'vitest';
import { edgeBackend } from '@/features/sites/backend';
import type { EdgeSiteRecord } from '@/features/sites/types';
import { stubApi } from '@test/stub-api';
import SiteContentCard from './SiteContentCard.vue';

const FORMER = 'https://files.test/former.zip';
const TYPED = 'https://files.test/typed.zip';
const NEXT = 'https://files.test/next.zip';

/**
 * Each call builds a new site object with the same id, so only the address tells the two apart.
 */
const siteWith = (content_url: string) => ({
  backend: edgeBackend,
  record: { id: 1, content_url } as EdgeSiteRecord,
  saved: () => {},
});

/** Each step chooses a view or types into the box. */
test.each([
  { after: 'nothing', steps: [], shown: NEXT },
  { after: 'the archive was chosen', steps: ['zip'], shown: NEXT },
  { after: 'the archive was looked at', steps: ['zip', 'url'], shown: NEXT },
  { after: 'an address was typed', steps: ['zip', 'url', TYPED], shown: TYPED },
  { after: 'the box was emptied', steps: [''], shown: '' },
])('another stored address comes into an unedited box (after $after)', async ({ steps, shown }) => {
  stubApi({ l2Http: async () => ({ status: 200, headers: {}, body: { success: true } }) });
  const card = mount(SiteContentCard, {
    props: { site: siteWith(FORMER) },
    global: { plugins: [ElementPlus] },
  });
  // Looked up anew on each call, since a change of view may replace the element.
  const box = () => card.find<HTMLInputElement>('input:not([type=radio])');
  expect(box().element.value).toBe(FORMER);
  for (const step of steps) {
    // The words zip and url pick a radio button; any other step, the empty one included, is typed
    // into the box.
    if (step === 'zip' || step === 'url') await card.find(`input[value=${step}]`).setValue();
    else await box().setValue(step);
  }
  await card.setProps({ site: siteWith(NEXT) });
  expect(box().element.value).toBe(shown);
});
