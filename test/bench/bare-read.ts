import type { Page } from 'playwright-core';

/** Milliseconds that a request to node 1 takes when no page draws its reply. */
export const timeBareRead = (page: Page, path: string) =>
  page.evaluate(async (path) => {
    const began = performance.now();
    await api.transportHttp(1, { path });
    return performance.now() - began;
  }, path);
