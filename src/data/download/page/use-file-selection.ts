import { computed, ref, toValue, watch, type MaybeRefOrGetter } from 'vue'

/**
 * Which rows of a table are ticked: all at first and whenever `resetKey` changes. Rows that come later, with another
 * listing, are not.
 */
export function useFileSelection<Row extends { fullFilename: string }>(
  rows: MaybeRefOrGetter<readonly Row[]>,
  resetKey: MaybeRefOrGetter<unknown>,
) {
  const selectedFilenames = ref<string[]>([])
  const names = computed(() => toValue(rows).map(row => row.fullFilename))
  let hasSeenRows = false

  watch(
    [names, () => toValue(resetKey)],
    ([present, key], [, keyBefore]) => {
      if (key !== keyBefore) hasSeenRows = false
      selectedFilenames.value = hasSeenRows ? selectedFilenames.value.filter(name => present.includes(name)) : present
      hasSeenRows ||= present.length > 0
    },
    { immediate: true },
  )

  const selectedRows = computed(() => {
    const selected = new Set(selectedFilenames.value)
    return toValue(rows).filter(row => selected.has(row.fullFilename))
  })

  return {
    selectedFilenames,
    selectedRows,
    /** Null for some, as the toolkit's box wants it. */
    allSelected: computed(() => {
      const { length } = selectedRows.value
      return length > 0 && (length === names.value.length || null)
    }),
    toggleAll: (isSelected: boolean) => void (selectedFilenames.value = isSelected ? [...names.value] : []),
  }
}
