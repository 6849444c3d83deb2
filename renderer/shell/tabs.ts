import { defineStore } from 'pinia';
import { computed, ref, watch } from 'vue';
import { useRouter } from 'vue-router';
import { OVERVIEW } from './routes';

const MAX_TABS = 5;

export interface Tab {
  id: string;
  /** Full path of the route that the tab shows, query included. */
  route: string;
  pinned: boolean;
  closable: boolean;
}

/** The tabs of the main window. Every navigation changes what the active tab shows; none opens a tab. */
export const useTabStore = defineStore('tab', () => {
  const router = useRouter();
  const tabs = ref<Tab[]>([{ id: 'tab-0', route: OVERVIEW, pinned: true, closable: false }]);
  const activeTabId = ref('tab-0');
  const activeTab = computed(() => tabs.value.find(({ id }) => id === activeTabId.value)!);
  let sequence = 1;

  // At once: the next call may already activate another tab.
  watch(router.currentRoute, ({ fullPath }) => (activeTab.value.route = fullPath), { flush: 'sync' });

  /** Returns the new tab's id, or null when no more tabs may be open. */
  function createTab(route = OVERVIEW): string | null {
    if (tabs.value.length >= MAX_TABS) return null;
    const id = `tab-${sequence++}`;
    tabs.value.push({ id, route, pinned: false, closable: true });
    setActiveTab(id);
    return id;
  }

  function closeTab(id: string): void {
    const position = tabs.value.findIndex((tab) => tab.id === id);
    if (!tabs.value[position]?.closable) return;
    tabs.value.splice(position, 1);
    if (id === activeTabId.value) setActiveTab((tabs.value[position] ?? tabs.value.at(-1)!).id);
  }

  function setActiveTab(id: string): void {
    const tab = tabs.value.find((candidate) => candidate.id === id);
    if (!tab) return;
    activeTabId.value = id;
    void router.push(tab.route);
  }

  return { tabs, activeTabId, activeTab, maxTabs: MAX_TABS, createTab, closeTab, setActiveTab };
});
