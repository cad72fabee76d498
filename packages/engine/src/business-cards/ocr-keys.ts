import type { CardReaderStatus } from '@pelmoria/contract'
import type { CardKeys } from '../vault'
import { type ClovaKey, checkInvokeUrl, checkSecret } from './clova-key'
import { NO_KEY_STORE } from './texts'

/** The person's key of the OCR service. It is never sent to a page. */
export class OcrKeys {
  constructor(private readonly keys: CardKeys | undefined) {}

  async get(): Promise<ClovaKey | null> {
    try {
      // `ready` may ask the person to unlock the keychain, so it is called only when there is a key.
      if (!this.keys?.exists()) return null
      await this.keys.ready()
      return this.keys.get()
    } catch {
      return null // Without a readable key, Claude reads the card.
    }
  }

  async status(): Promise<CardReaderStatus> {
    return { clova: (await this.get()) !== null, claude: true }
  }

  async set({ invokeUrl, secret }: ClovaKey): Promise<void> {
    if (!this.keys) throw new Error(NO_KEY_STORE)
    const key = { invokeUrl: checkInvokeUrl(invokeUrl), secret: checkSecret(secret) }
    await this.keys.ready()
    this.keys.set(key)
  }

  clear(): void {
    this.keys?.clear()
  }
}
