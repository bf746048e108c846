import type { RuntimeVersions } from '@/host/protocol'

/** What the host puts in front of the bridge script. Only the bridge script can see it. */
export interface BridgeBoot {
  /** Proves to the host that the channel is opened by this page. */
  token: string
  versions: RuntimeVersions
  hasSystemFrame: boolean
  /** True in an ordinary browser, whose windows the host can't control. */
  isPlainBrowser: boolean
}

declare const bridgeBoot: BridgeBoot

export const getBoot = () => bridgeBoot
