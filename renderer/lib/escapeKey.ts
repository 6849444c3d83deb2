/** Lets Escape close a dialog when its field has no use for the key, and only then. */
export function directEscape(): void {
  const direct = (press: KeyboardEvent) => {
    if (press.code !== 'Escape') return;
    // Drops what an input method proposes. The component kit would close the form with all that was typed.
    if (press.isComposing) return press.stopPropagation();
    const field = press.target as Element;
    const select = field.closest('.el-select');
    if (!select || field.getAttribute('aria-expanded') !== 'false') return;
    // A closed select would keep it to itself.
    press.stopPropagation();
    select.parentElement!.dispatchEvent(new KeyboardEvent(press.type, press));
  };
  document.addEventListener('keydown', direct, { capture: true });
}
