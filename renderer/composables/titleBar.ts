/**
 * For the `dblclick` of a window's title bar: maximises or restores the window.
 * Two quick presses of a button on the bar are meant for the button alone.
 */
export function maximizeOnDoubleClick(event: MouseEvent): void {
  if (!(event.target as Element).closest('button')) void api.windowMaximize();
}
