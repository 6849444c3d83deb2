import type { Session } from 'electron';

/** Electron grants whatever nobody refuses, also the start of other programs by their link schemes. */
export function grantOnly(
  session: Session,
  isGranted: (permission: string, frame: { isMainFrame: boolean }) => boolean,
): void {
  session.setPermissionRequestHandler((_page, permission, answer, frame) =>
    answer(isGranted(permission, frame)),
  );
  session.setPermissionCheckHandler((_page, permission, _origin, frame) => isGranted(permission, frame));
}

const FOR_OWN_PAGES = ['fullscreen', 'pointerLock', 'clipboard-sanitized-write'];

/** For the application's own windows. The only frame in them, a cloud server's console, pastes by a right click. */
export const isGrantedToWindows = (permission: string, { isMainFrame }: { isMainFrame: boolean }) =>
  FOR_OWN_PAGES.includes(permission) || (permission === 'clipboard-read' && !isMainFrame);
