import { event, eventEnd, message, request } from './declare';

/** Every window's own title-bar buttons: they act on the window that calls. */
export const titleBar = {
  windowMinimize: request<() => void>('window:minimize'),
  /** Toggles between maximised and restored. */
  windowMaximize: request<() => void>('window:maximize'),
  windowClose: request<() => void>('window:close'),
  windowIsMaximized: request<() => boolean>('window:is-maximized'),
  /** Names what would be lost with the window, which then asks before it closes; nothing with an empty text. */
  windowAskOnClose: message<(loss: string) => void>('window:ask-on-close'),
  /** False while the window is minimised or hidden. Its page counts as visible all the same, so that terminals go on. */
  windowOnShown: event<(shown: boolean) => void>('window:shown'),
  windowOffShown: eventEnd('window:shown'),
  windowOnMaximized: event<(maximized: boolean) => void>('window:maximized'),
  windowOffMaximized: eventEnd('window:maximized'),
};

export const sshTermWindow = {
  sshTermWindowOpen: request<() => { success: true }>('ssh:term-window:open'),
};

export const askAi = {
  /** The operator picked "问 AI" in the text menu; the payload is the selected text. */
  onAskAi: event<(text: string) => void>('ask-ai'),
  offAskAi: eventEnd('ask-ai'),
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
  browserOnOpenUrl: event<(payload: OpenUrlPayload) => void>('browser:open-url'),
  browserOffOpenUrl: eventEnd('browser:open-url'),
  browserReady: message<() => void>('browser:ready'),
  browserOnTabState: event<(state: BrowserTabState) => void>('browser:tab-state'),
  browserOffTabState: eventEnd('browser:tab-state'),
  browserTabAction: message<(wcId: number, action: BrowserTabAction) => void>('browser:tab-action'),
  browserOpenExternal: message<(url: string) => void>('browser:open-external'),
  browserDownloadList: request<() => BrowserDownloadRecord[]>('browser:download-list'),
  browserOnDownloadState: event<(downloads: BrowserDownloadRecord[]) => void>('browser:download-state'),
  browserOffDownloadState: eventEnd('browser:download-state'),
  /** A page has tried to save a file by itself. */
  browserOnDownloadRefused: event<() => void>('browser:download-refused'),
  browserOffDownloadRefused: eventEnd('browser:download-refused'),
  browserDownloadCancel: message<(id: number) => void>('browser:download-cancel'),
  browserDownloadClear: message<() => void>('browser:download-clear'),
};
