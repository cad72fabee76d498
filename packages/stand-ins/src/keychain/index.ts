import { mkdir, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { pathToFileURL } from 'node:url'

/**
 * The part of the keychain package's API that the application uses, and the module hook that replaces the package with
 * it.
 */
const KEYRING = `import { existsSync, readFileSync, writeFileSync } from 'node:fs'

export class AsyncEntry {
  constructor(service, account) {
    this.file = new URL(Buffer.from(service + '/' + account).toString('hex'), import.meta.url)
  }
  async getSecret() {
    return existsSync(this.file) ? readFileSync(this.file) : undefined
  }
  async setSecret(secret) {
    writeFileSync(this.file, secret, { mode: 0o600 })
  }
}

export const resolve = (name, context, next) =>
  name === '@napi-rs/keyring' ? { url: import.meta.url, shortCircuit: true } : next(name, context)
`

const REGISTER = `import { register } from 'node:module'

register('./keyring.mjs', import.meta.url)
`

/**
 * A keychain that stores plain files in the folder. A Node.js program started with the returned variables uses it
 * instead of the system's keychain, on every platform. The product itself has no such option.
 */
export const keychainIn = async (folder: string): Promise<{ NODE_OPTIONS: string }> => {
  const register = path.join(folder, 'register.mjs')
  await mkdir(folder, { recursive: true, mode: 0o700 })
  await writeFile(path.join(folder, 'keyring.mjs'), KEYRING)
  await writeFile(register, REGISTER)
  return { NODE_OPTIONS: `--import=${pathToFileURL(register)}` }
}

/** Makes this process use the stand-in keychain to which these environment variables refer. */
export const joinKeychain = async ({ NODE_OPTIONS = '' }: NodeJS.ProcessEnv): Promise<void> => {
  await import(NODE_OPTIONS.replace('--import=', ''))
}
