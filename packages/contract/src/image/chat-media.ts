/** The largest picture or video on this PC that the chat shows. */
export const CHAT_MEDIA_MAX_BYTES = 200 * 1024 * 1024

/** A chunk of a media file. */
export interface MediaChunk {
  /** In base64; empty at the end of the file. */
  data: string
  /** Size of the whole file. */
  size: number
  mediaType: string
}
