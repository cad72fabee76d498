import type { CardReaderStatus } from '@pelmoria/contract'
import type { CardKeys } from '../vault'
import { type ClovaKey, checkInvokeUrl, checkSecret } from './clova-key'
import { NO_KEY_STORE } from './texts'

/** The person's key of the OCR service. No page ever gets it back. */
export class OcrKeys {
  constructor(private readonly keys: CardKeys | undefined) {}

  async get(): Promise<ClovaKey | null> {
    try {
      // Reaching the keychain may ask the person to unlock it.
      if (!this.keys?.exists()) return null
      await this.keys.ready()
      return this.keys.get()
    } catch {
      return null // Claude reads instead.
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
