/** An encoded picture, clip or sound. */
export interface MediaBytes {
  /** Such as "image/png". */
  mediaType: string
  data: Uint8Array
}

/** An encoded file on disk. Clips can be larger than the memory. */
export interface MediaFile {
  mediaType: string
  /** Absolute. */
  path: string
}

/** Media that a model made, as bytes or as an address. */
export type MediaSource = MediaBytes | { url: string }
