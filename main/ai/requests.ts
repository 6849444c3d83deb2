import { handle, handleFrom, listen } from '../core/ipc';
import { cancelChat, startChat } from './chat-requests';
import { exportMessages, importMessages } from './conversation-file';
import { readImage, selectImage } from './image';
import { getWebSearchConfig, setWebSearchConfig } from './web-search/config';
import { getWebSearchStatus } from './web-search/status';

export function registerAiIpc(): void {
  handleFrom('ai:chat', startChat);
  listen('ai:chat:cancel', (_page, requestId) => cancelChat(requestId));
  handleFrom('ai:select-image', selectImage);
  handle('ai:read-image', readImage);
  handleFrom('ai:export-messages', exportMessages);
  handleFrom('ai:import-messages', importMessages);
}

export function registerWebSearchIpc(): void {
  handle('web-search:getConfig', getWebSearchConfig);
  handle('web-search:setConfig', setWebSearchConfig);
  handle('web-search:getStatus', getWebSearchStatus);
}
