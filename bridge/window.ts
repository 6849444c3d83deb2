import { event, message, request } from './declare';

/** Every window's own title-bar buttons: they act on the window that calls. */
export const window = {
  'window:minimize': request<() => void>(),
  /** Toggles between maximised and restored. */
  'window:maximize': request<() => void>(),
  'window:close': request<() => void>(),
  'window:is-maximized': request<() => boolean>(),
  'window:maximized': event<(maximized: boolean) => void>(),
};

export const sshTermWindow = {
  'ssh:term-window:open': request<() => { success: true }>(),
};

export const askAi = {
  /** The operator picked "问 AI" in the text menu; the payload is the selected text. */
  'ask-ai': event<(text: string) => void>(),
};

/** What an embedded page of the built-in browser shows at the moment. */
export interface BrowserTabState {
  wcId: number;
  url: string;
  title: string;
  loading: boolean;
  canGoBack: boolean;
  canGoForward: boolean;
}

export type BrowserTabAction = 'back' | 'forward' | 'reload';

export interface BrowserDownloadRecord {
  id: number;
  filename: string;
  url: string;
  savePath: string;
  received: number;
  /** 0 while the size is unknown. */
  total: number;
  state: 'progressing' | 'paused' | 'completed' | 'cancelled' | 'interrupted';
}

export type OpenUrlPayload = string | { url: string; reloadIfDup: true };

export const browser = {
  'browser:open-url': event<(payload: OpenUrlPayload) => void>(),
  'browser:ready': message<() => void>(),
  'browser:tab-state': event<(state: BrowserTabState) => void>(),
  'browser:tab-action': message<(wcId: number, action: BrowserTabAction) => void>(),
  'browser:open-external': message<(url: string) => void>(),
  'browser:download-list': request<() => BrowserDownloadRecord[]>(),
  'browser:download-state': event<(downloads: BrowserDownloadRecord[]) => void>(),
  'browser:download-cancel': message<(id: number) => void>(),
  'browser:download-clear': message<() => void>(),
};
