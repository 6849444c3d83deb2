/*
 * Keeps the conversation with the assistant and the single turn that may be under way. `send` adds
 * the question and an empty reply, sets `turn` and asks the main process; the events that follow
 * fill the reply, add tool rows and finally end the turn. They pass through `ofThisTurn`, which
 * lets in only those with the id of the current turn. A turn must therefore be set before the
 * request leaves and removed before the messages are replaced.
 */
import { computed, ref, shallowRef } from 'vue';
import type { AiDoneEvent, AiScenarioKey } from '@bridge/ai';
import { cleanIpcError, confirmed, toast } from '@/lib/feedback';
import { parseConversation } from './conversationFile';
import { errorEntry, historyOf, isReply, keepThoughts, toolEntry, type AiChatEntry } from './entries';
import { firstShown } from './renderWindow';

/** From the last sign of life. The main process gives up sooner. */
const FORCE_STOP_AFTER = 360_000;
/** Of a text that was selected and handed over. */
const MAX_SELECTION = 20_000;

/** A question under way. */
interface Turn {
  /** Empty until the main process has sent it. */
  id: string;
  /** Events that came before the id; they are looked at when it is known. */
  early: (() => void)[];
  /** "停止" was pressed before the id was known. */
  isCancelled: boolean;
  /**
   * As it was when the question was sent. The choice may change during the answer, but thoughts
   * belong to the credential that produced them.
   */
  credentialId: number | '';
  forceStop: number;
}

// One conversation a window: the panel, the page and every "问 AI" share this state.
const messages = ref<AiChatEntry[]>([]);
/**
 * Index of the first message drawn, and thereby also the number of hidden ones.
 */
const displayOffset = ref(0);
const visible = ref(false);
/**
 * Shallow, so that the turn stays the raw object: `turn.value === own` in `send` would fail
 * against a reactive proxy.
 */
const turn = shallowRef<Turn>();
const credentialId = ref<number | ''>('');
const inputText = ref('');
const pendingImage = ref<string | null>(null);
const pendingContext = ref<string | null>(null);
let scenarioKey: AiScenarioKey | '' = '';

const displayMessages = computed(() => messages.value.slice(displayOffset.value));
const streaming = computed(() => Boolean(turn.value));

const chat = {
  messages,
  displayMessages,
  displayOffset,
  hiddenCount: displayOffset,
  visible,
  streaming,
  credentialId,
  inputText,
  pendingImage,
  pendingContext,
  open: () => void (visible.value = true),
  close: () => void (visible.value = false),
  send,
  cancel,
  setPendingImage: (dataUrl: string) => void (pendingImage.value = dataUrl),
  removePendingImage: () => void (pendingImage.value = null),
  clearMessages,
  showMoreMessages,
  setContext,
  handleExport,
  handleImport,
};

/** The window's conversation with the assistant. A page that asks it calls `setContext`, then `open`. */
export function useAiChat() {
  followEvents();
  return chat;
}

/** The next message brings the text along, and the advice that fits its page. */
function setContext(text: string, key: AiScenarioKey | ''): void {
  pendingContext.value = text;
  scenarioKey = key;
}

async function send(): Promise<void> {
  const text = inputText.value.trim();
  const image = pendingImage.value;
  const context = pendingContext.value;
  if (streaming.value || !(text || image || context)) return;

  // A missing part leaves no blank lines behind: context alone is sent as it is.
  const content = [context, text].filter(Boolean).join('\n\n');
  messages.value.push(
    { role: 'user', content, ...(image && { image }) },
    { role: 'assistant', content: '', isError: false },
  );
  // Earlier messages that were unfolded are hidden again, but an offset that is already larger
  // stays, so that sending reveals no older rows.
  displayOffset.value = Math.max(displayOffset.value, firstShown(messages.value));
  inputText.value = '';
  pendingImage.value = null;
  pendingContext.value = null;
  // Taken and reset before the request, so that a key set during the wait belongs to the next
  // message.
  const scenario = scenarioKey;
  scenarioKey = '';

  const own: Turn = {
    id: '',
    early: [],
    isCancelled: false,
    forceStop: startForceStop(),
    credentialId: credentialId.value,
  };
  // Before the request, as events can overtake its id and need a turn that collects them.
  turn.value = own;
  try {
    const id = await api.aiChat({
      credentialId: own.credentialId,
      messages: historyOf(messages.value, own.credentialId),
      scenarioKey: scenario,
    });
    own.id = id;
    // Not tied to the current turn: one that was cleared away meanwhile must still be stopped in
    // the main process.
    if (own.isCancelled) api.aiChatCancel(id);
    // The id has to be set by now, or `look` would merely put the events back into `early`.
    if (turn.value === own) own.early.forEach((look) => look());
  } catch (error) {
    if (turn.value === own) fail(`[请求失败] ${cleanIpcError(error, '未知错误')}`);
  }
}

/** The main process answers with the event that ends the turn. */
function cancel(): void {
  if (!turn.value) return;
  if (turn.value.id) api.aiChatCancel(turn.value.id);
  else turn.value.isCancelled = true;
}

function endTurn(): void {
  window.clearTimeout(turn.value?.forceStop);
  turn.value = undefined;
}

/** Ends the turn without waiting for the main process. */
function abandonTurn(): void {
  cancel();
  endTurn();
}

function fail(text: string): void {
  endTurn();
  const last = messages.value.at(-1);
  // The empty reply gives way to the error; one that already has text stays above it.
  if (last && isReply(last) && !last.content) messages.value.pop();
  messages.value.push(errorEntry(text));
}

function forceReset(): void {
  abandonTurn();
  // No event will finish these rows any more, so they would go on showing a running tool.
  for (const entry of messages.value)
    if (entry.toolStatus === 'running')
      Object.assign(entry, { toolStatus: 'error', toolResult: '已强制停止' });
  fail('已强制停止生成');
}

const startForceStop = () => window.setTimeout(forceReset, FORCE_STOP_AFTER);

function addToReply(text: string): void {
  // An empty chunk has done its work by restarting the timer; after a tool's row it would create
  // an empty reply.
  if (!text) return;
  const last = messages.value.at(-1);
  if (last && isReply(last)) last.content += text;
  else messages.value.push({ role: 'assistant', content: text, isError: false });
}

function complete({ thoughts, notice }: AiDoneEvent): void {
  const last = messages.value.at(-1);
  // Before `fail` or `endTurn`, since both remove the turn that is read here.
  if (thoughts && last && isReply(last)) keepThoughts(last, thoughts, turn.value!.credentialId);
  if (notice) fail(notice);
  else endTurn();
}

function leaveOutQuestion(): void {
  const question = messages.value.findLastIndex(({ role }) => role === 'user');
  // Covers the question and whatever followed it, tool rows included. The error is added
  // afterwards and remains unmarked.
  for (const entry of messages.value.slice(question)) entry.isRefused = true;
}

function endTool(success: boolean, length: number): void {
  // The event is not matched by name: it goes to the row that started last among those still
  // running.
  const running = messages.value.findLast(({ toolStatus }) => toolStatus === 'running');
  if (!running) return;
  running.toolStatus = success ? 'done' : 'error';
  running.toolResult = success ? `${length} 字符` : '失败';
}

let isFollowing = false;
function followEvents(): void {
  if (isFollowing) return;
  isFollowing = true;
  api.aiChatOnChunk(ofThisTurn(({ content }) => addToReply(content)));
  api.aiChatOnToolStart(ofThisTurn(({ name, args }) => messages.value.push(toolEntry(name, args))));
  api.aiChatOnToolEnd(ofThisTurn(({ success, length }) => endTool(success, length)));
  api.aiChatOnDone(ofThisTurn(complete));
  api.aiChatOnCancelled(ofThisTurn(endTurn));
  api.aiChatOnError(
    ofThisTurn(({ message, isRefused }) => {
      if (isRefused) leaveOutQuestion();
      fail(`[请求失败] ${message}`);
    }),
  );
  api.onAskAi((text) => {
    // Only prepared and shown; nothing is sent until the user does so.
    setContext(text.slice(0, MAX_SELECTION), 'ask-ai');
    visible.value = true;
  });
}

/** Events of a turn that was stopped or replaced change nothing. */
function ofThisTurn<Event extends { requestId: string }>(listener: (event: Event) => void) {
  return function look(event: Event): void {
    // With an empty id the comparison below fails as well, so the event is stored and nothing else
    // happens.
    if (turn.value && !turn.value.id) turn.value.early.push(() => look(event));
    if (!turn.value || turn.value.id !== event.requestId) return;
    window.clearTimeout(turn.value.forceStop);
    // Before the listener runs: if that ends the turn, `endTurn` clears this new timer too.
    turn.value.forceStop = startForceStop();
    listener(event);
  };
}

function showMoreMessages(): void {
  displayOffset.value = firstShown(messages.value, displayOffset.value);
}

function replaceMessages(entries: AiChatEntry[]): void {
  // First of all, or chunks still on their way would be written into the new conversation.
  abandonTurn();
  messages.value = entries;
  displayOffset.value = firstShown(entries);
}

async function clearMessages(): Promise<void> {
  if (!messages.value.length) return;
  const sure = await confirmed('确定清空当前对话吗？清空后无法恢复。', { title: '清空对话', danger: true });
  // The answer goes on while the dialog is open; only a yes abandons it.
  if (sure) replaceMessages([]);
}

async function handleImport(): Promise<void> {
  try {
    const text = await api.aiImportMessages();
    if (text === null) return;
    // Throws on an unusable file, before the current conversation or its turn is touched.
    const entries = parseConversation(text);
    replaceMessages(entries);
    toast.success(`已导入 ${entries.length} 条对话记录`);
  } catch (error) {
    toast.error(`导入失败: ${cleanIpcError(error, '未知错误')}`);
  }
}

async function handleExport(): Promise<void> {
  if (!messages.value.length) return toast.warning('还没有可导出的对话');
  try {
    // A false result passes without any message.
    if (await api.aiExportMessages(JSON.stringify(messages.value))) toast.success('对话已导出');
  } catch (error) {
    toast.error(`导出失败: ${cleanIpcError(error, '未知错误')}`);
  }
}
