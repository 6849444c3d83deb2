/** Leaves switches to the space bar. Enter, which submits a form, would change a setting, too, and save it. */
export function keepEnterFromSwitches(): void {
  const keep = (press: KeyboardEvent) => {
    if (press.key !== 'Enter' || !(press.target as Element).matches('[role="switch"]')) return;
    press.preventDefault();
    press.stopPropagation();
  };
  document.addEventListener('keydown', keep, { capture: true });
}
