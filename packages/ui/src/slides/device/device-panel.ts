/*
 * Checks a picked file, sends its bytes and then registers them with the deck, giving back the
 * `src` of the new picture. Progress and the reason of a failed upload both go through `say`,
 * while a failed `assets` call rejects to its caller.
 */
import { type DesignAsset, MAX_ASSET_BYTES } from '@pelmoria/contract'
import { uploadFile } from '../../attachments'
import { errText } from '../err-text'
import { PICTURE_TYPES } from '../props'
import type { RemoteDeck } from '../store'
import { MOUSE_COPY } from './texts'

/** Lists and uploads the pictures for the properties panel of `SlideViewer`. */
interface DevicePanel {
  assets(): Promise<DesignAsset[]>
  /** Resolves to the new picture's `src`, or to null after showing the reason. */
  upload(file: File): Promise<string | null>
}

export const devicePanel = (
  { client, sessionKey, deck }: Pick<RemoteDeck, 'client' | 'sessionKey' | 'deck'>,
  say: (text: string) => void,
): DevicePanel => ({
  assets: async () => (await client.call('slides.assets', { sessionKey, deck })).assets,

  async upload(file) {
    try {
      if (file.size > MAX_ASSET_BYTES) throw new Error(MOUSE_COPY.tooBig)
      // An empty type means the browser could not tell it, so such a file passes here.
      if (file.type && !PICTURE_TYPES.includes(file.type)) throw new Error(MOUSE_COPY.notPicture)
      const upload = await uploadFile(client, file, (sent) => {
        // For an empty file 0 / 0 would show NaN%.
        if (file.size > 0) say(MOUSE_COPY.uploading(Math.floor((100 * sent) / file.size)))
      })
      return (await client.call('slides.addUpload', { sessionKey, deck, upload })).src
    } catch (error) {
      say(errText(error))
      return null
    }
  },
})
