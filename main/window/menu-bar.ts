import { Menu, type MenuItemConstructorOptions } from 'electron';

const NAME = 'Kivoran';
const separator: MenuItemConstructorOptions = { type: 'separator' };

/** macOS needs a menu bar for copy and paste. The system's own words in it would be English. */
const menuBar = (): MenuItemConstructorOptions[] => [
  {
    label: NAME,
    submenu: [
      { role: 'about', label: `关于 ${NAME}` },
      separator,
      { role: 'hide', label: `隐藏 ${NAME}` },
      { role: 'hideOthers', label: '隐藏其他' },
      { role: 'unhide', label: '全部显示' },
      separator,
      { role: 'quit', label: `退出 ${NAME}` },
    ],
  },
  {
    label: '编辑',
    submenu: [
      { role: 'undo', label: '撤销' },
      { role: 'redo', label: '重做' },
      separator,
      { role: 'cut', label: '剪切' },
      { role: 'copy', label: '拷贝' },
      { role: 'paste', label: '粘贴' },
      { role: 'selectAll', label: '全选' },
    ],
  },
  {
    label: '窗口',
    submenu: [
      { role: 'minimize', label: '最小化' },
      { role: 'zoom', label: '缩放' },
      separator,
      { role: 'front', label: '前置全部窗口' },
    ],
  },
];

/** Elsewhere there is none: the platform's default menu would let a stray key reload or close a window. */
export function setMenuBar(): void {
  Menu.setApplicationMenu(process.platform === 'darwin' ? Menu.buildFromTemplate(menuBar()) : null);
}
