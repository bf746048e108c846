/*
 * Gives the firmware tests an instrument they can hold in memory. Bytes that the device writes to
 * a memory channel go to the test's `receive` function, and `send` puts the answers into the
 * stream that the device reads. `connectInstrument` starts a device on such channels,
 * `createUpdate` makes the argument of an update, and `pass` drives its waits when the timers are
 * fake.
 */
import { ref } from 'vue'
import { vi } from 'vitest'
import { veyraFamily } from '@/commands/families'
import type { Channel } from '@/engine/link/connection'
import { createDevice } from '@/engine/link/device'
import { createProtocol } from '@/engine/protocol/protocol'
import type { FirmwareFile } from './firmware-file'
import { createStepFlags } from './firmware-update'

/** For tests: a channel whose far end is a function. */
export function createMemoryChannel(receive: (bytes: Uint8Array) => void) {
  // The stream constructor runs `start` synchronously, so this is set before `send` or `end` can
  // be called.
  let queue: ReadableStreamDefaultController<Uint8Array>
  let onDisconnect = () => {}
  const channel: Channel = {
    readable: new ReadableStream({ start: controller => void (queue = controller) }),
    writable: new WritableStream({ write: bytes => receive(bytes) }),
    setDisconnectListener: listener => void (onDisconnect = listener),
  }
  return {
    channel,
    send: (bytes: Uint8Array) => queue.enqueue(bytes),
    end() {
      // Readers see the end of the stream before the listener is told.
      queue.close()
      onDisconnect()
    },
  }
}

export async function connectInstrument(commandConnection: Channel, secConnection?: Channel) {
  const device = createDevice()
  const disconnectAll = async () => {}
  await device.setConnection(
    secConnection
      ? { type: 'NETWORK', commandConnection, secConnection, disconnectAll }
      : { type: 'UART', commandConnection, disconnectAll },
  )
  device.start()
  return { device, protocol: createProtocol(veyraFamily), eState: ref('Command') }
}

export function createUpdate(data: Uint8Array, more: Partial<FirmwareFile> = {}) {
  const file: FirmwareFile = { type: 'ldr', data: new Uint8Array(data), checksum: '', ...more }
  return { file, progress: ref(0), abort: ref(false), updateFlags: ref(createStepFlags()) }
}

/** Lets fake time pass until the operation has ended. */
export async function pass<T>(operation: Promise<T>, stepMs = 20): Promise<T> {
  let isSettled = false
  const settled = () => void (isSettled = true)
  // Handling both outcomes here keeps a failure from being reported as unhandled while time still
  // advances; the returned operation passes it on.
  operation.then(settled, settled)
  while (!isSettled) await vi.advanceTimersByTimeAsync(stepMs)
  return operation
}
