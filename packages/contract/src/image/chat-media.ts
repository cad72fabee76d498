/** One piece of a media file. */
export interface MediaChunk {
  /** In base64; empty at the end of the file. */
  data: string
  /** Of the whole file. */
  size: number
  mediaType: string
}
