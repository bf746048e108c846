/*
 * Builds label trees for display from a hardware description and a configuration. The keys present
 * in the hardware pick one of two layouts, or none, and leaf writes the values in both. The
 * configuration follows as a last branch, which listFields fills by calling itself for nested
 * objects.
 */
import type { HardwareDescription, InstrumentConfig } from '@/engine/files/instrument-file'
import type { Translate } from '@/i18n/messages'

export interface InstrumentNode {
  label: string
  children?: InstrumentNode[]
}

/** Places in the list of versions that a Pellix2 gives. */
const versionNames = ['FW', 'SW', 'PMC', 'BOOT', 'FPGA']

/** Versions and boards of an instrument as a tree, and its configuration if there is one to show. */
export function listInstrumentNodes(
  hardware: HardwareDescription,
  config: InstrumentConfig | undefined,
  t: Translate,
): InstrumentNode[] {
  const word = (name: string) => t(`connectedDevice.orvexNodes.${name}`)
  // Only undefined, null and the empty text become the word for unknown; 0 and false are shown as
  // they are.
  const leaf = (name: string, value: unknown): InstrumentNode => ({
    label: `${name} ${value === undefined || value === null || value === '' ? word('unknown') : String(value)}`,
  })
  const boards = () => [
    leaf(word('analog'), hardware.boardAnalogRevision),
    leaf(word('digital'), hardware.boardDigitalRevision),
  ]

  const nodes: InstrumentNode[] = []
  // Asks for the key, not its value, so an empty revision still selects this layout. It must come
  // before the test for fwFpgaVersion, which such hardware can have as well.
  if (Object.hasOwn(hardware, 'boardSomRevision')) {
    const versions = versionNames.map((name, place) => {
      // The versions lie under the numeric keys 0 to 4, in the order of versionNames.
      const line = hardware[place] as { ListVersionString?: string } | undefined
      return leaf(name, line?.ListVersionString)
    })
    const som = leaf('SOM', hardware.boardSomRevision)
    nodes.push(
      { label: word('versions'), children: versions },
      { label: word('hardware'), children: [...boards(), som] },
    )
  } else if (Object.hasOwn(hardware, 'fwFpgaVersion')) {
    const { fWBootloaderVersion, fwDspVersion, fwDspMinorVersion, fwFpgaVersion } = hardware
    const bootloader = `${leaf(word('bootloader'), fWBootloaderVersion).label} `
    // Stays undefined without a main version, so that leaf says unknown and not "undefined.0".
    const dsp = fwDspVersion === undefined ? undefined : `${fwDspVersion}.${fwDspMinorVersion ?? 0}`
    const firmware = [{ label: bootloader }, leaf('DSP', dsp), leaf('FPGA', fwFpgaVersion)]
    const inner = leaf(word('interface'), hardware.boardInterfaceRevision)
    nodes.push(
      { label: word('firmware'), children: firmware },
      { label: word('hardware'), children: [...boards(), inner] },
    )
  }
  // One that was found measuring has not been read, and has no tree at all.
  if (config && Object.keys(config).length > 0) nodes.push({ label: 'Config', children: listFields(config) })
  return nodes
}

/**
 * Arrays become a fixed placeholder whatever they hold. Values that are neither plain nor objects,
 * such as undefined or null, add no node, and an empty object gives a branch without children.
 */
function listFields(record: object): InstrumentNode[] {
  return Object.entries(record).flatMap(([label, value]: [string, unknown]): InstrumentNode[] => {
    if (Array.isArray(value)) return [{ label, children: [{ label: '<ARRAY>' }] }]
    if (typeof value === 'object' && value !== null) return [{ label, children: listFields(value) }]
    const isPlain = ['number', 'string', 'boolean'].includes(typeof value)
    return isPlain ? [{ label: `${label}: ${String(value)}` }] : []
  })
}
