// eslint-disable-next-line @typescript-eslint/no-require-imports -- as a built preload script loads it
const { contextBridge, ipcRenderer, webUtils } = require('electron');

// `on` wraps the listener to keep the event object from the page, so `off` cannot name a single
// listener and clears the whole channel.
contextBridge.exposeInMainWorld('api', {
  invoke: (channel, ...args) => ipcRenderer.invoke(channel, ...args),
  on: (channel, listener) => void ipcRenderer.on(channel, (_event, ...args) => listener(...args)),
  off: (channel) => void ipcRenderer.removeAllListeners(channel),
  call: (listener) => listener(),
  pathOf: (file) => webUtils.getPathForFile(file),
});
