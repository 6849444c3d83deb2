// What crosses the line between a page and the main process.

interface Addressed {
  /** The layer's own traffic (web views, menus, dropped files) keeps apart from the application's channels. */
  internal: boolean;
  channel: string;
  args: unknown[];
}

export type FromPage = ({ kind: 'send' } & Addressed) | ({ kind: 'invoke'; id: number } & Addressed);

export type ToPage =
  | ({ kind: 'event' } & Addressed)
  | { kind: 'result'; id: number; result: unknown }
  | { kind: 'failure'; id: number; message: string };

/** What a page's watcher tells. It stands in a world of its own, which the page's scripts cannot see. */
export type WatcherReport =
  | { kind: 'title'; title: string }
  | { kind: 'favicons'; favicons: string[] }
  | { kind: 'focus' }
  | { kind: 'resize' }
  | { kind: 'key'; input: KeyInput }
  | { kind: 'cursor'; cursor: string }
  | { kind: 'copied'; text: string }
  | { kind: 'press'; type: 'mouseDown' | 'mouseUp' | 'keyDown' }
  | { kind: 'context-menu'; params: ContextMenuParams };

export type ContextMenuParams = Pick<
  Electron.ContextMenuParams,
  | 'x'
  | 'y'
  | 'linkURL'
  | 'linkText'
  | 'pageURL'
  | 'srcURL'
  | 'mediaType'
  | 'hasImageContents'
  | 'isEditable'
  | 'selectionText'
  | 'editFlags'
>;

/** A line of a menu that the page draws. */
export interface MenuEntry {
  label: string;
  type: string;
  enabled: boolean;
  checked: boolean;
}

/** In pixels of the page; a hidden web view has no width. */
export interface ViewSize {
  width: number;
  height: number;
  scale: number;
}
export interface ViewOptions extends ViewSize {
  src: string;
  partition: string;
  allowsPopups: boolean;
}
export interface ViewState {
  url: string;
  title: string;
  loading: boolean;
  canGoBack: boolean;
  canGoForward: boolean;
}
export interface ViewInput {
  method: 'Input.dispatchMouseEvent' | 'Input.dispatchKeyEvent' | 'Input.insertText';
  params: object;
}

/** A request for this name, made by a page, is a question about a key; it never leaves the browser. */
export const KEY_QUESTION = 'electron-on-chromium-key';

export type KeyInput = Pick<
  Electron.Input,
  'type' | 'key' | 'code' | 'isAutoRepeat' | 'isComposing' | 'shift' | 'control' | 'alt' | 'meta'
>;
