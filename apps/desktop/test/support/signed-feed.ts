import { createHash, generateKeyPairSync } from 'node:crypto'
import { publicHalf, signManifest } from '../../../../scripts/package/pack.mjs'
import type { Updater } from '../../src/main/platform'

/** An update feed that offers one file, answered without a network. Tests change its fields. */
export class SignedFeed {
  readonly key = generateKeyPairSync('ed25519').privateKey
  readonly asked: string[] = []
  readonly logged: string[] = []
  manifest: { version: string; files: Record<string, object> }
  status = { manifest: 200, file: 200 }
  signer = this.key

  constructor(public file: Buffer) {
    const sha256 = createHash('sha256').update(file).digest('hex')
    this.manifest = {
      version: '1.0.1',
      files: { x64: { url: 'https://feed.test/file', sha256, size: file.length } },
    }
  }

  /** Options for an updater whose running version is 1.0.0. */
  readonly options = {
    version: '1.0.0',
    arch: 'x64' as const,
    url: 'https://feed.test/update.json',
    publicKey: publicHalf(this.key),
    log: (message: string) => void this.logged.push(message),
    fetch: async (address: unknown) => {
      this.asked.push(String(address))
      return String(address).endsWith('/file')
        ? new Response(new Uint8Array(this.file), { status: this.status.file })
        : Response.json(signManifest(this.manifest, this.signer), { status: this.status.manifest })
    },
  }
}

/** Records the updater's events: the name of each, and the message of each error. */
export const listenTo = (updater: Updater): string[] => {
  const told: string[] = []
  for (const event of [
    'checking-for-update',
    'update-available',
    'update-not-available',
    'download-progress',
    'update-downloaded',
    'before-quit-for-update',
  ] as const) {
    updater.on(event, () => told.push(event))
  }
  updater.on('error', ({ message }) => told.push(message))
  return told
}
