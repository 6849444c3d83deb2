/// <reference lib="dom" />
// Electron tells the path of a chosen file at once, but here only the main process can find it out. So an event that
// brings files is held back until their paths are known, and then happens again.
import { internalIpc } from './ipcRenderer';

/** Where the main process looks for the files whose paths it is asked for. */
declare global {
  interface Window {
    [key: `__files${number}`]: File[] | undefined;
  }
}

const paths = new WeakMap<File, string>();
let questions = 0;

export const getPathForFile = (file: File) => paths.get(file) ?? '';

async function learnPaths(files: File[]) {
  const key = `__files${++questions}` as const;
  window[key] = files;
  const found = (await internalIpc.invoke('files:paths', key, files.length).catch(() => [])) as string[];
  delete window[key];
  files.forEach((file, index) => paths.set(file, found[index] ?? ''));
}

const isUnknown = (file: File) => !paths.has(file);

function holdBack(event: Event) {
  event.preventDefault();
  event.stopImmediatePropagation();
}

function onFieldChange(event: Event) {
  const field = event.composedPath()[0];
  if (!(field instanceof HTMLInputElement) || !field.files || ![...field.files].some(isUnknown)) return;
  holdBack(event);
  // A choice makes both events; together they are repeated once.
  if (event.type === 'input') return;
  void learnPaths([...field.files]).then(() => {
    field.dispatchEvent(new Event('input', { bubbles: true, composed: true }));
    field.dispatchEvent(new Event('change', { bubbles: true }));
  });
}
addEventListener('input', onFieldChange, { capture: true });
addEventListener('change', onFieldChange, { capture: true });

/** A DataTransfer is empty once its event is over, so the repeated drop brings one with what it held. */
function copyOf({ files, items, types, dropEffect, effectAllowed }: DataTransfer) {
  const kept = [...items].map((item) => {
    const file = item.getAsFile();
    const entry = item.webkitGetAsEntry();
    return { kind: item.kind, type: item.type, getAsFile: () => file, webkitGetAsEntry: () => entry };
  });
  const list = kept.map((item) => item.getAsFile()).filter((file) => file !== null);
  const fileList = Object.assign(list.length ? list : [...files], {
    item: (index: number) => fileList[index] ?? null,
  });
  return { files: fileList, items: kept, types: [...types], dropEffect, effectAllowed, getData: () => '' };
}

addEventListener(
  'drop',
  (event) => {
    const target = event.composedPath()[0];
    if (!event.dataTransfer?.files.length || !target || !('files' in event.dataTransfer)) return;
    if (![...event.dataTransfer.files].some(isUnknown)) return;
    const dataTransfer = copyOf(event.dataTransfer);
    holdBack(event);
    const { clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey } = event;
    const place = { clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey };
    void learnPaths(dataTransfer.files).then(() => {
      const again = new DragEvent('drop', { bubbles: true, cancelable: true, composed: true, ...place });
      target.dispatchEvent(Object.defineProperty(again, 'dataTransfer', { value: dataTransfer }));
    });
  },
  { capture: true },
);
