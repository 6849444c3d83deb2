import { message, request } from './declare';

export const download = {
  /** Saves what a node serves under a path of its agent; returns the task's id. */
  downloadNodeFile:
    request<(file: { nodeId: string; path: string; filename?: string }) => string>('download:node-file'),
  /** Saves a folder of a node with everything in it; returns the task's id. */
  downloadNodeDir: request<(folder: { nodeId: string; path: string }) => string>('download:node-dir'),
  /** Saves what an http or https address serves; returns the task's id. */
  downloadExternal: request<(file: { url: string; filename?: string }) => string>('download:external'),
  /** These two act on downloaded files only. */
  downloadOpenFile: message<(path: string) => void>('download:open-file'),
  downloadShowInFolder: message<(path: string) => void>('download:show-in-folder'),
  downloadOpenFolder: message<() => void>('download:open-folder'),
};
