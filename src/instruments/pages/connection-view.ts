import { computed, onScopeDispose, shallowRef, watch, type ShallowRef } from 'vue'

type ConnectionView =
  'ConnectDevice' | 'ConnectingStatus' | 'ConnectedDevice' | 'VirtualInstrumentSelector' | 'ConnectedByCommandLine'

export interface ConnectionFacts {
  isConnecting: boolean
  /** A link is open. */
  isConnectedDevice: boolean
  isConnectedInstrument: boolean
  isVirtual?: boolean
  isConnectedWithoutInstrument: boolean
}

export function chooseConnectionView(facts: ConnectionFacts): ConnectionView {
  const { isConnecting, isConnectedDevice, isConnectedInstrument } = facts
  if (isConnectedDevice && isConnectedInstrument) return 'ConnectedDevice'
  if (isConnecting) return 'ConnectingStatus'
  if (isConnectedInstrument && facts.isVirtual) return 'VirtualInstrumentSelector'
  const isLinked = isConnectedDevice || isConnectedInstrument
  return isLinked && facts.isConnectedWithoutInstrument ? 'ConnectedByCommandLine' : 'ConnectDevice'
}

interface ShownConnection {
  view: ConnectionView
  isVirtual: boolean
}

/**
 * What the page shows. An instrument that is being refreshed is gone for one frame: the connect form must not come up in
 * between, for it would replace a view in use and start looking for instruments.
 */
export function useShownConnection(readFacts: () => ConnectionFacts): Readonly<ShallowRef<ShownConnection>> {
  const wanted = computed<ShownConnection>(() => {
    const facts = readFacts()
    return { view: chooseConnectionView(facts), isVirtual: facts.isVirtual === true }
  })
  const shown = shallowRef(wanted.value)
  let frame = 0
  watch(wanted, next => {
    cancelAnimationFrame(frame)
    if (next.view === 'ConnectDevice') frame = requestAnimationFrame(() => (shown.value = wanted.value))
    else shown.value = next
  })
  onScopeDispose(() => cancelAnimationFrame(frame))
  return shown
}
