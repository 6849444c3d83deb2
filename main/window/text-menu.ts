/*
 * Gives a page a right-click menu for text, built anew at each click so that its entries match
 * what can be copied, cut or pasted there. With onAskAi and a selection, one more entry hands over
 * the selected text.
 */
import { Menu, type MenuItemConstructorOptions, type WebContents } from 'electron';

export interface TextMenuOptions {
  /** Offers "问 AI" for selected text. */
  onAskAi?: (text: string) => void;
}

/** The right-click menu of the application's own pages. */
export function registerTextContextMenu(page: WebContents, { onAskAi }: TextMenuOptions = {}): void {
  page.on('context-menu', (_event, { editFlags, selectionText, x, y }) => {
    const items: MenuItemConstructorOptions[] = [
      { label: '复制', enabled: editFlags.canCopy, click: () => page.copy() },
      { label: '剪切', enabled: editFlags.canCut, click: () => page.cut() },
      { label: '粘贴', enabled: editFlags.canPaste, click: () => page.paste() },
    ];
    if (onAskAi && selectionText)
      items.push({ type: 'separator' }, { label: '问 AI', click: () => onAskAi(selectionText) });
    // Disabled, as it is only a note to the operator.
    items.push({ type: 'separator' }, { label: '此菜单仅支持文本操作', enabled: false });
    Menu.buildFromTemplate(items).popup({ x, y });
  });
}
