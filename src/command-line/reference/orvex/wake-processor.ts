/*
 * Describes how a sleeping processor is woken, as plain data for the command reference; nothing
 * here sends a break. The one command carries `docOnly` from its entry, and its example for the
 * programming interface is a sentence instead of a call. The example line puts the break string in
 * twice, with pauses of 100 ms and 300 ms before them.
 */
import { settings } from '@/base/settings'
import type { CommandReferenceEntry } from '@/engine/protocol/command-reference'

/**
 * Taken from the settings once, when the module loads, so the example text keeps the value of that
 * moment.
 */
const { breakString } = settings

/** The break, which no dictionary holds. */
export const wakeProcessor: CommandReferenceEntry = {
  id: 'wakeProcessor',
  docOnly: true,
  scope: 'ALL',
  sectionType: 'ACTION',
  sortIndex: 10,
  docName: 'Wake processor from sleep mode',
  description: [
    'Used to wake up the processor when it is in sleep mode.',
    'The @@@@@@ characters wake the processor, which while asleep only watches for activity on the serial line. The break is sent twice, so that it is detected even when the instrument is waking for another cause, such as an alarm of its clock. The processor then takes the following command correctly.',
  ],
  commands: {
    BREAK: {
      apiName: 'break',
      commandType: 'ACTION',
      sortIndex: 20,
      description: ['Wakes up the processor when it is in sleep mode'],
      exampleCommand: [`@@@@@@ <pause of 100 ms> ${breakString} <pause of 300 ms> ${breakString}`],
      exampleAPI: ['The link performs the break; there is no protocol function for it.'],
    },
  },
}
