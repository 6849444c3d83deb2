import { defineStore } from 'pinia';
import { computed, ref } from 'vue';
import type { BrowserTabState } from '@bridge/window';

const MAX_TABS = 12;

export interface BrowserTab {
  id: string;
  /** The only address that the web view is ever given: a new one would make it load again. */
  src: string;
  /** Where the page is now. */
  url: string;
  title: string;
  loading: boolean;
  canGoBack: boolean;
  canGoForward: boolean;
  /** By this the main process knows the web view. */
  wcId?: number;
}

const hostOf = (url: string) => {
  try {
    return new URL(url).hostname;
  } catch {
    return url;
  }
};

export const useBrowserTabStore = defineStore('browserTab', () => {
  const tabs = ref<BrowserTab[]>([]);
  const activeTabId = ref<string | null>(null);
  const activeTab = computed(() => tabs.value.find(({ id }) => id === activeTabId.value) ?? null);
  /** News of web views whose tab has not yet said that they are its own. */
  const unclaimed = new Map<number, BrowserTabState>();
  let nextId = 0;

  /** Shows a page, in the tab that already has it or in a new one; null when there are too many tabs. */
  function openUrl(url: string, { reloadIfDup = false } = {}): string | null {
    const open = tabs.value.find((tab) => tab.url === url || tab.src === url);
    if (open) {
      activeTabId.value = open.id;
      if (reloadIfDup && open.wcId !== undefined) api.browserTabAction(open.wcId, 'reload');
      return open.id;
    }
    if (tabs.value.length >= MAX_TABS) return null;
    const id = `btab-${nextId++}`;
    tabs.value.push({
      id,
      src: url,
      url,
      title: hostOf(url),
      loading: true,
      canGoBack: false,
      canGoForward: false,
    });
    activeTabId.value = id;
    return id;
  }

  function closeTab(id: string): void {
    const position = tabs.value.findIndex((tab) => tab.id === id);
    if (position < 0) return;
    tabs.value.splice(position, 1);
    if (activeTabId.value === id) activeTabId.value = (tabs.value[position] ?? tabs.value.at(-1))?.id ?? null;
  }

  function setActive(id: string): void {
    if (tabs.value.some((tab) => tab.id === id)) activeTabId.value = id;
  }

  function patchTab(id: string, patch: Partial<BrowserTab>): void {
    Object.assign(tabs.value.find((tab) => tab.id === id) ?? {}, patch);
  }

  function applyTabState(state: BrowserTabState): void {
    const tab = tabs.value.find(({ wcId }) => wcId === state.wcId);
    if (tab) Object.assign(tab, state, { title: state.title || tab.title });
    else if (tabs.value.some(({ wcId }) => wcId === undefined)) unclaimed.set(state.wcId, state);
  }

  /** The web view itself tells its id, which its first news may precede. */
  function bindTab(id: string, wcId: number): void {
    patchTab(id, { wcId });
    const news = unclaimed.get(wcId);
    if (news) applyTabState(news);
    if (tabs.value.every((tab) => tab.wcId !== undefined)) unclaimed.clear();
  }

  return {
    MAX_TABS,
    tabs,
    activeTabId,
    activeTab,
    openUrl,
    closeTab,
    setActive,
    patchTab,
    applyTabState,
    bindTab,
  };
});
