import type { BrowserWindow, WebContents } from 'electron';
import { spice, type SpiceAnswer, type SpiceInputMessage, type SpiceSessionTarget } from '@bridge/spice';
import { membersOf } from '../core/checks';
import { openFlow } from '../core/flow';
import { tell } from '../core/ipc';
import { logger } from '../core/logger';
import { bringToFront } from '../window/focus';
import type { SpiceSession } from './session';
import { attachMetaKeyForward, createConsoleWindow, titleOf } from './window';

/** What an operation counts for in the flow to the window, beside its bytes. */
const OP_SIZE = 1024;
/** About a small screen. With less, a picture arrives strip by strip, each waiting for the window's answer. */
const MOST_UNDER_WAY = 2 * 1024 * 1024;

let consoleWindow: BrowserWindow | null = null;
let rendererReady = false;
/** What was asked for before the window's page could listen. */
let pendingTarget: SpiceSessionTarget | null = null;
let activeSession: SpiceSession | null = null;
/** Outlives its session, for "reconnect". */
let activeTarget: SpiceSessionTarget | null = null;
let typesInOwnField = false;
/** The protocol's code, loaded for the first session. Starts that wait for it go on in their order. */
let client: Promise<typeof import('./session')> | undefined;

const consolePage = () => (consoleWindow && !consoleWindow.isDestroyed() ? consoleWindow.webContents : null);

export function closeSpiceConsole(): void {
  consoleWindow?.close();
}

function stopSession(): void {
  const session = activeSession;
  activeSession = null;
  session?.die('会话已停止');
}

async function startSession(page: WebContents, target: SpiceSessionTarget): Promise<void> {
  const { SpiceSession } = await (client ??= import('./session'));
  if (page !== consolePage()) return;
  stopSession();
  activeTarget = target;
  consoleWindow?.setTitle(titleOf(target));
  tell(page, spice.spiceOnSession, target);

  const session: SpiceSession = new SpiceSession(target, {
    onOp: (op, bytes) => operations.tell(OP_SIZE + (bytes?.length ?? 0), op, bytes),
    onStatus(state, message) {
      if (state === 'closed') operations.end();
      else operations.flush();
      tell(page, spice.spiceOnStatus, { state, message, target });
    },
  });
  const operations = openFlow(page, spice.spiceOnOp, session, MOST_UNDER_WAY);
  activeSession = session;
  session.start();
  logger.info('图形控制台', `会话启动: ${target.instanceName}（节点 ${target.nodeId}）`);
}

function openWindow(target: SpiceSessionTarget): void {
  consoleWindow = createConsoleWindow(target);
  attachMetaKeyForward(consoleWindow, (input) => {
    if (!typesInOwnField) activeSession?.handleInput(input);
  });
  consoleWindow.on('closed', () => {
    consoleWindow = null;
    rendererReady = false;
    pendingTarget = null;
    stopSession();
  });
}

export async function openSpiceConsole(wanted: unknown): Promise<SpiceAnswer> {
  const { nodeId, instanceName } = membersOf(wanted);
  if (!nodeId || !instanceName) return { success: false, message: '参数不完整（nodeId/instanceName）' };
  const target = { nodeId: String(nodeId), instanceName: String(instanceName) };

  if (consoleWindow) bringToFront(consoleWindow);
  else openWindow(target);
  const page = consolePage();
  if (page && rendererReady) await startSession(page, target);
  else pendingTarget = target;
  return { success: true };
}

export async function markSpiceRendererReady(sender: WebContents): Promise<void> {
  if (sender !== consolePage()) return;
  rendererReady = true;
  typesInOwnField = false;
  const target = pendingTarget;
  pendingTarget = null;
  if (target) await startSession(sender, target);
}

export function handleSpiceInput(sender: WebContents, input: unknown): void {
  if (sender !== consolePage()) return;
  const { t, focused } = membersOf(input);
  if (t === 'field') typesInOwnField = focused === true;
  // The session drops what it does not know, and logs what it cannot encode.
  else activeSession?.handleInput(input as SpiceInputMessage);
}

export async function spiceControl(sender: WebContents, action: unknown): Promise<SpiceAnswer> {
  const unknown = { success: false, message: `未知指令 ${action}` } as const;
  if (sender !== consolePage()) return unknown;
  if (action === 'close') closeSpiceConsole();
  else if (action === 'reconnect' && activeTarget) await startSession(sender, activeTarget);
  else return unknown;
  return { success: true };
}
