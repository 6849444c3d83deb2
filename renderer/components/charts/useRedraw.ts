import { onBeforeUnmount, onMounted, ref, watch, type Ref } from 'vue';

/**
 * Whether a chart is on the screen: it leaves for one turn of the event loop when its data changes.
 * The old chart would morph from points that mean something else.
 */
export function useRedraw(dataOf: () => object): Ref<boolean> {
  const drawn = ref(false);
  let timer: ReturnType<typeof setTimeout>;
  function redraw() {
    drawn.value = false;
    clearTimeout(timer);
    timer = setTimeout(() => (drawn.value = true));
  }
  onMounted(redraw);
  onBeforeUnmount(() => clearTimeout(timer));
  watch(dataOf, redraw, { deep: true });
  return drawn;
}
