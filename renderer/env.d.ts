import type { DefineComponent } from 'vue';
import type { Api } from '@bridge/api';

declare module 'vue' {
  interface GlobalComponents {
    /** The shell's own element; the template compiler leaves it alone. */
    webview: DefineComponent<{ src: string; partition: string }>;
  }
}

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
