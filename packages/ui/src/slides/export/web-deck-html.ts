import { buildDeckHtml, type DeckPagesOptions, type EngineClient, readDeckPages } from '@pelmoria/contract'
import { saveBlob } from '../../attachments'
import { cachedPicture, pictureKey } from '../store'
import { WEB_EXPORT_COPY } from './texts'

const MAX_EXPORT_BYTES = 128 * 1024 * 1024

type Options = Omit<DeckPagesOptions, 'cached'> & { client: EngineClient }

/** Builds the deck's HTML player in this page, from the slides that the PC sends. */
export const webDeckHtml = async (options: Options): Promise<string> => {
  const { client, sessionKey, deck } = options
  const pages = await readDeckPages({
    maxBytes: MAX_EXPORT_BYTES,
    ...options,
    cached: (picture) => cachedPicture(client, pictureKey(sessionKey, deck, picture)),
  })
  return buildDeckHtml(pages, deck)
}

export const saveHtml = (text: string, fileName: string, max = MAX_EXPORT_BYTES): void => {
  const file = new Blob([text], { type: 'text/html;charset=utf-8' })
  if (file.size > max) throw new Error(WEB_EXPORT_COPY.tooBig(max, file.size))
  saveBlob(file, fileName)
}
