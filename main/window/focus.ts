/*
 * Shows a window to the operator, restoring it first if minimized.
 */
import type { BrowserWindow } from 'electron';

export function bringToFront(window: BrowserWindow): void {
  if (window.isMinimized()) window.restore();
  window.focus();
}
