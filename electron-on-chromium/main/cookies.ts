/*
 * Offers Electron's cookie store through the Storage commands of DevTools, within one browser
 * context. `get` fetches all cookies of the context and filters them here, while `set` writes a
 * single one and `remove` goes through `set`. The context is asked for at each call, so creating
 * the store does not wait for a browser.
 */
import type { Protocol } from 'devtools-protocol';
import type { BrowserContext } from './session';

type SameSite = NonNullable<Electron.Cookie['sameSite']>;

/**
 * 'unspecified' has no entry, so such a cookie is sent without a restriction.
 */
const TO_CHROMIUM: Partial<Record<SameSite, Protocol.Network.CookieSameSite>> = {
  lax: 'Lax',
  strict: 'Strict',
  no_restriction: 'None',
};
const FROM_CHROMIUM = { Lax: 'lax', Strict: 'strict', None: 'no_restriction' } as const;

function isFor(url: string, { domain, path, secure }: Protocol.Network.Cookie) {
  const { hostname, pathname, protocol } = new URL(url);
  // A leading dot makes a cookie hold for subdomains too: ".example.org" fits "a.example.org", but
  // "example.org" fits only itself.
  const parent = domain.replace(/^\./, '');
  const isHost = hostname === parent || (domain.startsWith('.') && hostname.endsWith(`.${parent}`));
  // The slash keeps to whole path segments: "/a" fits "/a" and "/a/b", but not "/ab".
  const isPath = pathname === path || pathname.startsWith(path.endsWith('/') ? path : `${path}/`);
  return isHost && isPath && (!secure || protocol === 'https:');
}

export function createCookies(context: () => Promise<BrowserContext>) {
  async function all() {
    const { browser, browserContextId } = await context();
    return (await browser.devtools.send('Storage.getCookies', { browserContextId })).cookies;
  }

  async function set(details: Electron.CookiesSetDetails) {
    const { browser, browserContextId } = await context();
    const {
      url,
      name = '',
      value = '',
      domain,
      path,
      secure,
      httpOnly,
      expirationDate: expires,
      sameSite,
    } = details;
    const restriction = sameSite && TO_CHROMIUM[sameSite];
    const cookie = { url, name, value, domain, path, secure, httpOnly, expires, sameSite: restriction };
    await browser.devtools.send('Storage.setCookies', { browserContextId, cookies: [cookie] });
  }

  return {
    set,
    async get({ url, name, domain }: Electron.CookiesGetFilter): Promise<Electron.Cookie[]> {
      // A condition that is left out matches everything. The domain is compared without its
      // leading dot but otherwise exactly, so subdomains are not found.
      const found = (await all()).filter(
        (cookie) =>
          (url === undefined || isFor(url, cookie)) &&
          (name === undefined || cookie.name === name) &&
          (domain === undefined || cookie.domain.replace(/^\./, '') === domain.replace(/^\./, '')),
      );
      // A session cookie has no `expirationDate` at all, rather than an empty one.
      return found.map(({ session, expires, sameSite, ...cookie }) => ({
        name: cookie.name,
        value: cookie.value,
        domain: cookie.domain,
        hostOnly: !cookie.domain.startsWith('.'),
        path: cookie.path,
        secure: cookie.secure,
        httpOnly: cookie.httpOnly,
        session,
        ...(session ? {} : { expirationDate: expires }),
        sameSite: sameSite ? FROM_CHROMIUM[sameSite] : 'unspecified',
      }));
    },
    // One second after the start of 1970 has long passed, and Chromium drops a cookie that is set
    // as already expired.
    remove: (url: string, name: string) => set({ url, name, expirationDate: 1 }),
    flushStore: async () => {},
  } satisfies Partial<Electron.Cookies>;
}
