/*
 * Builds menus from templates and has the window's page draw them. popup sends the visible entries
 * to the page; the page's 'menu:closed' message brings back the index of the chosen one, which
 * runs that item's role or click handler and then the popup's callback. Since openMenu is shared
 * by all menus, opening one closes the one before.
 */
import type { MenuEntry } from '../messages';
import { BrowserWindow } from './browserWindow';
import { internalIpc } from './ipcMain';
import type { WebContents } from './webContents';

type ItemOptions = Electron.MenuItemConstructorOptions;
type EditingRole = 'copy' | 'cut' | 'paste' | 'selectAll' | 'reload';

const EDITING_LABELS: Record<EditingRole, string> = {
  copy: '复制',
  cut: '剪切',
  paste: '粘贴',
  selectAll: '全选',
  reload: '重新加载',
};
const isEditingRole = (role?: string): role is EditingRole => role !== undefined && role in EDITING_LABELS;

export class MenuItem {
  readonly label: string;
  readonly type: NonNullable<ItemOptions['type']>;
  enabled: boolean;
  visible: boolean;
  checked: boolean;

  constructor(readonly options: ItemOptions) {
    const { role, label, type, enabled = true, visible = true, checked = false } = options;
    this.label = label ?? (isEditingRole(role) ? EDITING_LABELS[role] : '');
    this.type = type ?? 'normal';
    this.enabled = enabled;
    this.visible = visible;
    this.checked = checked;
  }

  choose(window: BrowserWindow) {
    // An editing role takes precedence: the window's webContents does the work and a click handler
    // on the same item is not called.
    const { role, click } = this.options;
    if (isEditingRole(role)) window.webContents[role]();
    else click?.(this as unknown as Electron.MenuItem, window as unknown as Electron.BrowserWindow, {});
  }
}

/** At most one menu is open; it is drawn by the page of its window. */
let openMenu: { id: number; host: WebContents; close(chosen?: number): void } | undefined;
let lastMenuId = 0;

internalIpc.on('menu:closed', (_event, id: number, chosen?: number) => {
  // The id keeps a late message about an earlier menu from closing the present one.
  if (openMenu?.id === id) openMenu.close(chosen);
});

export class Menu {
  static buildFromTemplate(template: (ItemOptions | MenuItem)[]) {
    const menu = new Menu();
    template.forEach((item) => menu.append(item instanceof MenuItem ? item : new MenuItem(item)));
    return menu;
  }
  // The windows have no menu bar.
  static setApplicationMenu() {}
  static getApplicationMenu = () => null;

  readonly items: MenuItem[] = [];

  append(item: MenuItem) {
    this.items.push(item);
  }

  popup({ window, x, y, callback }: Electron.PopupOptions = {}) {
    const owner = (window as unknown as BrowserWindow) ?? BrowserWindow.getFocusedWindow();
    if (!owner) return;
    openMenu?.close();
    // The page answers with an index into this filtered list, so choices are looked up here and
    // not in items. With A, a hidden B and C, index 1 means C.
    const shown = this.items.filter(({ visible }) => visible);
    const entries: MenuEntry[] = shown.map(({ label, type, enabled, checked }) => ({
      label,
      type,
      enabled,
      checked,
    }));
    openMenu = {
      id: ++lastMenuId,
      host: owner.webContents,
      close(chosen) {
        // Cleared before any application code runs, so that a click handler or callback can open
        // another menu without losing it.
        openMenu = undefined;
        if (chosen !== undefined) shown[chosen]?.choose(owner);
        callback?.();
      },
    };
    owner.webContents.sendInternal('menu:open', openMenu.id, entries, x, y);
  }

  closePopup() {
    // This only tells the page; openMenu stays set until 'menu:closed' arrives or another popup
    // replaces it.
    openMenu?.host.sendInternal('menu:close');
  }
}
