import { OrvexDataRecord, hasSoundHeader } from '@/records/kit'

/** A record that no class claims: its header can be read, its data cannot, and it is never valid. */
export class Unknown extends OrvexDataRecord {
  static override isAbstract = false
  static override className = 'Unknown'

  static override validateHeader(bytes: Uint8Array): boolean {
    return hasSoundHeader(bytes)
  }
}
