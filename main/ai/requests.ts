/*
 * Ties the channels of the chat and of web search to the functions that answer them. Nothing is
 * answered on a channel before its register function has run.
 */
import { ai, webSearch } from '@bridge/ai';
import { handle, handleFrom, listen } from '../core/ipc';
import { cancelChat, startChat } from './chat-requests';
import { exportMessages, importMessages } from './conversation-file';
import { readImage, selectImage } from './image';
import { getWebSearchConfig, setWebSearchConfig } from './web-search/config';
import { getWebSearchStatus } from './web-search/status';

export function registerAiIpc(): void {
  handleFrom(ai.aiChat, startChat);
  // Nobody waits for a reply to a cancellation, and the request id alone picks the chat to end.
  listen(ai.aiChatCancel, (_page, requestId) => cancelChat(requestId));
  handleFrom(ai.aiSelectImage, selectImage);
  handle(ai.aiReadImage, readImage);
  handleFrom(ai.aiExportMessages, exportMessages);
  handleFrom(ai.aiImportMessages, importMessages);
}

export function registerWebSearchIpc(): void {
  handle(webSearch.webSearchGetConfig, getWebSearchConfig);
  handle(webSearch.webSearchSetConfig, setWebSearchConfig);
  handle(webSearch.webSearchGetStatus, getWebSearchStatus);
}
