import { fields } from '@pelmoria/contract'
import type { RelayCredential } from '../client'
import { readSecretFile, writeSecretFile } from '../secret-file'

/** The stored pairing with another PC. */
export interface PairedPc {
  pcId: string
  relayHostId: string
  /** The PC's key from the time of pairing. No other key is accepted. */
  hostPublicKeyB64: string
  relayDeviceId: string
  deviceToken: string
  /** Null once the relay has refused it. */
  credential: RelayCredential | null
}

interface Store {
  owner: string
  pcs: PairedPc[]
}

const TEXTS = ['pcId', 'relayHostId', 'hostPublicKeyB64', 'relayDeviceId', 'deviceToken']

const isPairedPc = (entry: unknown): entry is PairedPc =>
  TEXTS.every((key) => typeof fields(entry)[key] === 'string')

/** Null if the file is missing or malformed. Throws if it cannot be read. */
const load = (file: string): Store | null => {
  const { owner, pcs } = fields(readSecretFile(file))
  return typeof owner === 'string' && Array.isArray(pcs) ? { owner, pcs: pcs.filter(isPairedPc) } : null
}

export const readStore = (file: string): Store | null => {
  try {
    return load(file)
  } catch {
    return null // cannot be read at the moment; writes call `load`, which then throws, so no pairing is lost
  }
}

const ownedBy = (store: Store | null, owner: string) => (store?.owner === owner ? store.pcs : [])

/** Stores all pairings in one file. It holds the pairings of the account that last wrote to it. */
export const pairedPcsIn = (file: string) => {
  /** Throws when the file cannot be read, so that the other pairings are not lost. */
  const replace = (owner: string, pcId: string, entries: PairedPc[]) => {
    const others = ownedBy(load(file), owner).filter((entry) => entry.pcId !== pcId)
    writeSecretFile(file, JSON.stringify({ owner, pcs: [...others, ...entries] } satisfies Store))
  }
  const all = (owner: string) => ownedBy(readStore(file), owner)

  return {
    all,
    get: (owner: string, pcId: string) => all(owner).find((entry) => entry.pcId === pcId),
    save: (owner: string, entry: PairedPc) => replace(owner, entry.pcId, [entry]),
    forget: (owner: string, pcId: string) => replace(owner, pcId, []),
  }
}
