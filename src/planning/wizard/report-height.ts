import { onBeforeUnmount, onMounted, type Ref } from 'vue'

/** Tells the height of an element's content whenever it changes: in the next turn, and only the newest of a burst. */
export function reportHeight(element: Readonly<Ref<Element | null>>, report: (height: number) => void): void {
  let pending: ReturnType<typeof setTimeout> | undefined
  const observer = new ResizeObserver(([{ contentRect }]) => {
    clearTimeout(pending)
    pending = setTimeout(() => report(contentRect.height))
  })
  onMounted(() => element.value && observer.observe(element.value))
  onBeforeUnmount(() => {
    clearTimeout(pending)
    observer.disconnect()
  })
}
