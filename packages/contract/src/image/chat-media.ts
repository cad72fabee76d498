/** The largest picture or clip that the chat shows from this PC. */
export const CHAT_MEDIA_MAX_BYTES = 200 * 1024 * 1024

/** One piece of a media file. */
export interface MediaChunk {
  /** In base64; empty at the end of the file. */
  data: string
  /** Of the whole file. */
  size: number
  mediaType: string
}
