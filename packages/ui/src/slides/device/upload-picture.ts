import { MAX_ASSET_BYTES } from '@pelmoria/contract'
import { uploadFile } from '../../attachments'
import { errText } from '../err-text'
import { PICTURE_TYPES } from '../props'
import type { RemoteDeck } from '../store'
import { MOUSE_COPY } from './texts'

/** Adds a picture to the deck from a device. Resolves to its `src`, or to null after showing the reason. */
export const uploadPicture = async (
  { client, sessionKey, deck }: RemoteDeck,
  file: File,
  say: (text: string) => void,
): Promise<string | null> => {
  try {
    if (file.size > MAX_ASSET_BYTES) throw new Error(MOUSE_COPY.tooBig)
    if (file.type && !PICTURE_TYPES.includes(file.type)) throw new Error(MOUSE_COPY.notPicture)
    const upload = await uploadFile(client, file, (sent) => {
      if (file.size > 0) say(MOUSE_COPY.uploading(Math.floor((100 * sent) / file.size)))
    })
    return (await client.call('slides.addUpload', { sessionKey, deck, upload })).src
  } catch (error) {
    say(errText(error))
    return null
  }
}
