import { message, request } from './declare';

export const download = {
  /** Saves what a node serves under a path of its agent; returns the task's id. */
  'download:node-file': request<(file: { nodeId: string; path: string; filename?: string }) => string>(),
  /** Saves a folder of a node with everything in it; returns the task's id. */
  'download:node-dir': request<(folder: { nodeId: string; path: string }) => string>(),
  /** Saves what an http or https address serves; returns the task's id. */
  'download:external': request<(file: { url: string; filename?: string }) => string>(),
  /** These two act on downloaded files only. */
  'download:open-file': message<(path: string) => void>(),
  'download:show-in-folder': message<(path: string) => void>(),
  'download:open-folder': message<() => void>(),
};
