import { FOCUS_AFTER_TRAPPED } from 'element-plus/es/components/focus-trap/index';

/** Marks the button that Enter presses when a question or dialog has just opened. */
export const INITIAL_FOCUS = 'initial-focus';

/** The first field to fill in, of a form that is all of its dialog or drawer. Radios and switches have their value already. */
const FIRST_FIELD = `:is(.el-dialog__body, .el-drawer__body, .el-message-box__input) > :is(.el-form, .el-input)
  :is(textarea, input:not([type='radio'], [type='file'], [role='switch'])):not(:disabled, [readonly]:not([role]))`;

/** The component kit would focus a question's confirming button, and a dialog only as a whole. */
export function chooseInitialFocus(): void {
  const choose = (opening: Event) => {
    const dialog = opening.target as Element;
    const first = dialog.querySelector<HTMLElement>(`.${INITIAL_FOCUS}`) ?? dialog.querySelector(FIRST_FIELD);
    first?.focus({ preventScroll: true });
    // As after Tab, typing replaces the value. A field may have selected a part of it already.
    if (first instanceof HTMLInputElement && first.selectionStart === first.selectionEnd) first.select();
    if (first && first === document.activeElement) opening.preventDefault();
  };
  // The event does not bubble.
  document.addEventListener(FOCUS_AFTER_TRAPPED, choose, { capture: true });
}
