import type { Api } from '@bridge/api';

declare global {
  /** The bridge to the main process, placed on the page by the preload script. */
  const api: Api;

  /** What the pages use of the shell's `<webview>`. */
  interface WebView extends HTMLElement {
    /** Throws before the view is attached. */
    getWebContentsId(): number;
  }
  interface LoadFailure extends Event {
    errorCode: number;
    errorDescription: string;
    isMainFrame: boolean;
  }
}
