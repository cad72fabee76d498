/** An encoded picture, clip or sound. */
export interface MediaBytes {
  /** Such as "image/png". */
  mediaType: string
  data: Uint8Array
}

/** The same in a file. Clips can be far larger than what fits into memory. */
export interface MediaFile {
  mediaType: string
  /** Absolute. */
  path: string
}

/** Media that a model made: themselves, or where they can be fetched. */
export type MediaSource = MediaBytes | { url: string }
