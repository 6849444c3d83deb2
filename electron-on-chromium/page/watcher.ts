/// <reference lib="dom" />
import type { ContextMenuParams, WatcherReport } from '../messages';

declare const reportToMain: (report: string) => void;
const report = (what: WatcherReport) => reportToMain(JSON.stringify(what));

/** DevTools' own events miss most changes of a title. */
function watchHead() {
  // Undefined differs from every title, so the first look reports even an empty one. The icons
  // begin as an empty string, so a page without any reports none.
  let title: string | undefined;
  let favicons = '';
  function look() {
    if (document.title !== title) report({ kind: 'title', title: (title = document.title) });
    // The selector matches icon as one word among several, so rel="shortcut icon" counts as well.
    const icons = [...document.querySelectorAll<HTMLLinkElement>('link[rel~="icon"]')].map(
      ({ href }) => href,
    );
    if (icons.join() !== favicons) report({ kind: 'favicons', favicons: icons });
    favicons = icons.join();
  }
  // The head may not exist yet at the start, or may be replaced later. Each one is observed once,
  // when it is first met.
  const watched = new WeakSet<Element>();
  const observer = new MutationObserver(lookAtHead);
  function lookAtHead() {
    if (document.head && !watched.has(document.head)) {
      watched.add(document.head);
      observer.observe(document.head, { subtree: true, childList: true, characterData: true });
    }
    look();
  }
  // Watches the root's direct children only, which is enough to notice a head arriving.
  if (document.documentElement) observer.observe(document.documentElement, { childList: true });
  addEventListener('DOMContentLoaded', lookAtHead);
  addEventListener('load', look);
}

function focusedElement(root: DocumentOrShadowRoot = document): Element | null {
  const element = root.activeElement;
  // For focus inside a shadow tree, activeElement names just the host, so the search goes down
  // through open roots. If nothing inside has the focus, the host is the answer.
  return (element?.shadowRoot && focusedElement(element.shadowRoot)) ?? element;
}

function contextMenuParams(event: MouseEvent): ContextMenuParams {
  const target = event.composedPath()[0];
  const element = target instanceof Element ? target : document.documentElement;
  const link = element.closest<HTMLAnchorElement>('a[href]');
  const image = element instanceof HTMLImageElement ? element : undefined;
  // Editing acts on what has the focus, which in a terminal is a hidden field and not what was clicked.
  const focused = focusedElement();
  // Undefined when the focus is in an element made editable by contenteditable; isEditable without
  // a field is what makes canEditRichly true.
  const field = focused?.closest<HTMLInputElement>('input, textarea');
  const isEditable = focused?.matches(':read-write') ?? false;
  const selectionText = String(getSelection());
  // A password may be deleted or pasted over, but neither cut nor copied.
  const isSecret = field?.type === 'password';
  return {
    x: event.clientX,
    y: event.clientY,
    linkURL: link?.href ?? '',
    linkText: link?.innerText ?? '',
    pageURL: location.href,
    srcURL: image?.currentSrc ?? '',
    mediaType: image ? 'image' : 'none',
    hasImageContents: image !== undefined,
    isEditable,
    selectionText,
    editFlags: {
      canUndo: isEditable,
      canRedo: isEditable,
      canCut: isEditable && selectionText !== '' && !isSecret,
      canCopy: selectionText !== '' && !isSecret,
      canPaste: isEditable,
      canDelete: isEditable && selectionText !== '',
      canSelectAll: true,
      canEditRichly: isEditable && !field,
    },
  };
}

/** The last listener of all, so that it learns whether the page shows a menu of its own. */
function watchContextMenu() {
  // Registering the inner listener only while the event is already under way puts it behind the
  // bubbling listeners that the page has on the window. By then defaultPrevented tells what the
  // page decided.
  addEventListener(
    'contextmenu',
    () =>
      addEventListener(
        'contextmenu',
        (event) => {
          if (event.defaultPrevented) return;
          event.preventDefault(); // else Chromium's own menu comes up as well
          report({ kind: 'context-menu', params: contextMenuParams(event) });
        },
        { once: true },
      ),
    { capture: true },
  );
}

// Frames inside the page report nothing; their titles and sizes would pass for those of the whole
// page.
if (self === top) {
  watchHead();
  watchContextMenu();
  addEventListener('focus', () => report({ kind: 'focus' }));
  addEventListener('resize', () => report({ kind: 'resize' }));
}
