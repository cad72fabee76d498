import {
  type CreditBalance,
  IMAGE_PROVIDERS,
  type ImageProvider,
  isOneOf,
  type KeySource,
  type ModelList,
  VIDEO_PROVIDERS,
} from '@pelmoria/contract'
import { bareKey, type Log } from '../../core'
import type { ImageKeys } from '../../vault'
import type { CreditMeter } from '../flow/credit-meter'
import type { ModelFetch } from '../flow/model-adapter'
import { creditMeter } from '../keys/credit-meter'
import type { CreditsConfig } from '../keys/credits-config'
import type { KeySources } from '../keys/key-sources'
import { readCredits } from '../keys/read-credits'
import { CREDIT_COPY } from '../keys/texts'
import { KEY_COPY } from './texts'

const KEY_MAX = 400
const PROVIDERS = [...IMAGE_PROVIDERS, ...VIDEO_PROVIDERS]

interface ModelKeysDeps {
  /** Undefined where this PC has no place to store keys. */
  store?: ImageKeys
  sources: KeySources
  credits?: CreditsConfig
  fetch: ModelFetch
  log: Log
}

/** The person's keys for the models' providers, and whether credits pay instead. */
export class ModelKeys {
  constructor(private readonly deps: ModelKeysDeps) {}

  /** Opens the keychain if a key is stored there. Await it before reading keys. */
  async ready(): Promise<void> {
    const { store } = this.deps
    if (store && PROVIDERS.some(store.has)) await store.ready()
  }

  get(provider: string): string | null {
    return this.deps.store?.get(provider) || null
  }

  hasKey(provider: string): boolean {
    return this.get(provider) !== null
  }

  /** Whether the person's key or credits pay. */
  source(provider: string): KeySource {
    const { credits, sources } = this.deps
    return credits && sources.get(provider) === 'credits' ? 'credits' : 'byok'
  }

  /** Whether credits pay for the provider's models, instead of the person's own key. */
  credited(provider: string): boolean {
    return this.source(provider) === 'credits'
  }

  /** Creates a meter for each call that credits pay. Undefined where credits are not offered. */
  get meter(): (() => CreditMeter) | undefined {
    const { credits, fetch } = this.deps
    return credits && (() => creditMeter(credits, fetch))
  }

  balance(): Promise<CreditBalance> {
    return readCredits(this.deps.credits, this.deps.fetch)
  }

  view(): Pick<ModelList, 'keys' | 'videoKeys'> {
    return {
      keys: IMAGE_PROVIDERS.map((provider) => ({
        provider,
        set: this.hasKey(provider),
        source: this.source(provider),
      })),
      videoKeys: VIDEO_PROVIDERS.map((provider) => ({ provider, set: this.hasKey(provider) })),
    }
  }

  async setKey(provider: string, given: unknown): Promise<void> {
    const { store, log } = this.deps
    checkProvider(provider, PROVIDERS)
    const key = typeof given === 'string' ? bareKey(given) : ''
    if (key.length > KEY_MAX || !/^[!-~]+$/.test(key)) throw new Error(KEY_COPY.badKey)
    if (!store) throw new Error(KEY_COPY.noVault)
    await store.ready()
    store.set(provider, key)
    log('image.key.set', null, { provider })
  }

  clearKey(provider: string): void {
    checkProvider(provider, PROVIDERS)
    this.deps.store?.clear(provider)
    this.deps.log('image.key.cleared', null, { provider })
  }

  /** Applies to runs that begin from now on. */
  setKeySource(provider: ImageProvider, source: KeySource): void {
    const { credits, sources, log } = this.deps
    checkProvider(provider, IMAGE_PROVIDERS)
    if (source !== 'byok' && source !== 'credits') throw new Error(CREDIT_COPY.badSource)
    if (source === 'credits' && !credits) throw new Error(CREDIT_COPY.unavailable)
    sources.set(provider, source)
    log('image.keySource.set', null, { provider, source })
  }
}

const checkProvider = (provider: string, known: readonly string[]): void => {
  if (!isOneOf(known, provider)) throw new Error(KEY_COPY.unknownProvider)
}
