import { changeGroups, type Group } from '../instrument/settings'
import type { Model } from '../models/model'
import { createBootloader, type Bootloader } from './bootloader'
import { readVersion } from './images'

/** The program that an instrument runs. */
export interface Firmware {
  readonly bootloader: Bootloader
  /** The image that was last installed, as it came. */
  readonly installed: Buffer | undefined
  /** False from its invalidation until another is installed: a break then leads to the bootloader. */
  isValid: boolean
  /** The instrument tells the image's version from now on; one that says none leaves the version as it is. */
  install(image: Buffer): void
}

/** Changes the model, which must be the instrument's own, and its tables of settings. */
export function createFirmware(model: Model, tables: Map<string, Group>[]): Firmware {
  let installed: Buffer | undefined

  function change(text: string) {
    // Also for the factory's settings, or the defaults would bring the old version back.
    model.changes = [...model.changes, text]
    for (const table of tables) changeGroups(table, text)
  }

  function setVersion(version: string) {
    const [major, minor, patch] = version.split(/[._]/)
    const listed = model.listings?.LISTVER
    if (!listed) return change(`GETHW FW=${major} FWMINOR=${minor}`)
    const fields = `STR="${version}" MAJOR=${major} MINOR=${minor} PATCH=${patch}`
    change(`READFW ${fields}`)
    model.listings = { ...model.listings, LISTVER: listed.replace(/STR=.* PATCH=\d+/, fields) }
  }

  const firmware: Firmware = {
    bootloader: createBootloader(),
    get installed() {
      return installed
    },
    isValid: true,
    install(image) {
      installed = image
      firmware.isValid = true
      const version = readVersion(image)
      if (version) setVersion(version)
    },
  }
  return firmware
}
