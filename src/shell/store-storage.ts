let isStoring = true

/** Where the stores keep what outlasts a run: the browser's local storage. */
export const storeStorage: Pick<Storage, 'getItem' | 'setItem'> = {
  getItem: key => localStorage.getItem(key),
  setItem(key, value) {
    if (isStoring) localStorage.setItem(key, value)
  },
}

export function allowStoring(isAllowed: boolean): void {
  isStoring = isAllowed
}
