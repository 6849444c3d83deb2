import { computed, ref } from 'vue';

const PANEL_WIDTH = 420;
const PANEL_HEIGHT = 600;

interface Point {
  left: number;
  top: number;
}

/** Where the panel was put last; nowhere until it is first opened. */
const position = ref<Point>();

const initialPosition = (): Point => ({
  left: innerWidth - PANEL_WIDTH - 20,
  top: Math.max(40, (innerHeight - PANEL_HEIGHT + 40) / 2),
});

const placePanel = () => void (position.value = initialPosition());

/** Held below the title bar, whose buttons would cover its own, and within the window when that becomes smaller. */
const panelBox = computed(() => {
  const { left, top } = position.value ?? initialPosition();
  return {
    width: `${PANEL_WIDTH}px`,
    height: `min(${PANEL_HEIGHT}px, 100vh - var(--title-bar))`,
    left: `clamp(0px, ${left}px, 100vw - ${PANEL_WIDTH}px)`,
    top: `clamp(var(--title-bar), ${top}px, 100vh - ${PANEL_HEIGHT}px)`,
  };
});

let grip: Point | undefined;

function startDrag(event: PointerEvent): void {
  const handle = event.currentTarget as HTMLElement;
  if (event.button || (event.target as Element).closest('button, .el-select')) return;
  const { left, top } = handle.offsetParent!.getBoundingClientRect();
  grip = { left: event.clientX - left, top: event.clientY - top };
  // The moves reach the handle wherever the pointer goes, and end with it.
  handle.setPointerCapture(event.pointerId);
}

function drag({ clientX, clientY }: PointerEvent): void {
  if (grip) position.value = { left: clientX - grip.left, top: clientY - grip.top };
}

const endDrag = () => void (grip = undefined);

export const usePanelPosition = () => ({ placePanel, panelBox, startDrag, drag, endDrag });
