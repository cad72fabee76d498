import { bareKey } from '../../core'
import type { ImageKeys } from '../../vault'
import { LOCAL_COPY } from './texts'

const KEY_NAME = 'huggingface'
const PREFIX = 'hf_'
const TOKEN = /^hf_[A-Za-z0-9]+$/
const TOKEN_MAX = 200

/** The person's token of the model hub. Some models can only be downloaded with it. */
export class HubToken {
  /** `keys` is undefined where this PC has no place to store keys. */
  constructor(private readonly keys?: ImageKeys) {}

  /** Works without opening the keychain. */
  get isSet(): boolean {
    return this.keys?.has(KEY_NAME) ?? false
  }

  async get(): Promise<string | null> {
    if (!this.keys || !this.isSet) return null
    await this.keys.ready()
    return this.keys.get(KEY_NAME)
  }

  async set(given: unknown): Promise<void> {
    const token = typeof given === 'string' ? bareKey(given) : ''
    if (token.length > TOKEN_MAX || !TOKEN.test(token)) throw new Error(LOCAL_COPY.badToken(PREFIX))
    if (!this.keys) throw new Error(LOCAL_COPY.noVault)
    await this.keys.ready()
    this.keys.set(KEY_NAME, token)
  }

  clear(): void {
    this.keys?.clear(KEY_NAME)
  }
}
