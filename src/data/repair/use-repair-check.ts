import { shallowRef } from 'vue'
import { readStringDataRecords } from '@/data/workers/input-files'
import { useAppStore } from '@/instruments/stores/app-store'
import { readMarkers } from './markers'
import { detectRecordingBugs, noBugs, type RecordingBugs } from './recording-bugs'

/** The configuration is looked for among so many records. */
const openingRecords = 4
/** A repair puts them right behind it, wherever it stands. */
const mostMarkers = 2

/** Holds recordings with known faults back from the converter. */
export function useRepairCheck() {
  const appStore = useAppStore()
  /** Of the files that were checked last; undefined when they passed. */
  const bugs = shallowRef<RecordingBugs>()
  let latest: readonly File[] | undefined

  async function passes(files: File[]): Promise<boolean> {
    latest = files
    // No repair may start for these files with the faults of the last; the panel stays, with its run and its choices.
    bugs.value &&= noBugs
    const found = await findRecordingBugs(files, appStore.showDeveloper)
    if (found.hasBug) console.log('The recording needs repair:', found)
    if (latest === files) bugs.value = found.hasBug ? found : undefined
    return !found.hasBug
  }

  return { bugs, passes }
}

/** The faults that the first file's opening records tell of and that are not repaired yet; none if they tell nothing. */
export async function findRecordingBugs(files: File[], developerMode: boolean): Promise<RecordingBugs> {
  try {
    const [first] = await readStringDataRecords(files.slice(0, 1), openingRecords)
    const [, ...following] = await readStringDataRecords(files.slice(0, 1), openingRecords + mostMarkers)
    const tree = first?.sensorConfigTree
    const { isCompassCorrected, isFullyRepaired } = readMarkers(following.map(record => record.string))
    return tree && !isFullyRepaired ? detectRecordingBugs(tree, isCompassCorrected, developerMode) : noBugs
  } catch (failure) {
    console.error('The recording could not be checked for known faults:', failure)
    return noBugs
  }
}
