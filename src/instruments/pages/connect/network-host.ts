import type { InstrumentIdentity } from '@/host/protocol'
import { getAddress } from './discovered-instruments'

const ipv4AddressPattern = /^(?:(?:25[0-5]|2[0-4]\d|1\d\d|[1-9]?\d)(?:\.(?!$)|$)){4}$/
const hostNamePattern = /^[a-z\d](?:[a-z\d-]*[a-z\d])?(?:\.[a-z\d](?:[a-z\d-]*[a-z\d])?)*$/i
/** The name that a Pellix2 has from the factory. */
const pellix2NamePattern = /^tavrel-5/i

export function isHost(text = ''): boolean {
  return ipv4AddressPattern.test(text) || hostNamePattern.test(text)
}

/** What the choice of an instrument needs of the connection store. */
export interface HostChoice {
  networkHostName?: string
  hostName?: string
  hostNameAddress?: string
  connect(kind: 'network', instrumentType?: string): Promise<void>
}

const doubleClickMs = 500

/** Outlives the form, which is away while an instrument is connected: the next connect goes to the same one. */
let lastChosen: InstrumentIdentity | undefined

/** The user picks an instrument from the list with one click, and connects to it with a second one right after. */
export function createInstrumentChoice(store: HostChoice, getListed: () => InstrumentIdentity[] = () => []) {
  let selected: InstrumentIdentity | undefined
  let clickTimer: ReturnType<typeof setTimeout> | undefined

  function endClick(): void {
    clearTimeout(clickTimer)
    clickTimer = undefined
  }

  function choose(identity: InstrumentIdentity): void {
    selected = identity
    lastChosen = identity
    store.networkHostName = getAddress(identity)
    store.hostName = `${identity.dataName}.local`
    store.hostNameAddress = getAddress(identity)
  }

  function findType(): string | undefined {
    if (pellix2NamePattern.test(store.networkHostName ?? '')) return 'pellix2'
    if (selected) return selected.instrumentType
    return lastChosen && getAddress(lastChosen) === store.networkHostName ? lastChosen.instrumentType : undefined
  }

  async function connectToHost(): Promise<void> {
    // The list marks the row of a typed address as chosen, so it must count as chosen.
    const marked = [selected, ...getListed()].find(each => each && getAddress(each) === store.networkHostName)
    if (marked) choose(marked)
    await store.connect('network', findType())
  }

  return {
    connectToHost,
    async selectDiscovered(identity: InstrumentIdentity): Promise<void> {
      const isSecondClick = clickTimer !== undefined && store.networkHostName === getAddress(identity)
      endClick()
      choose(identity)
      if (isSecondClick) return connectToHost()
      clickTimer = setTimeout(endClick, doubleClickMs)
    },
  }
}
