/*
 * Chooses by instrument type between two credential providers, which share one password and differ
 * in user name; the network settings are read once, when the module loads.
 */
import { isPellixType } from '@/base/network-identity'
import { settings } from '@/base/settings'
import type { CredentialsProvider } from '@/instruments/objects/identification'

const { user, pellixUser, password } = settings.network

const defaultCredentials: CredentialsProvider = async () => ({ username: user, password })
const pellixCredentials: CredentialsProvider = async () => ({ username: pellixUser, password })

export function credentialsOf(instrumentType: string | undefined): CredentialsProvider {
  return isPellixType(instrumentType) ? pellixCredentials : defaultCredentials
}
