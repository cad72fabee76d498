/** An encoded picture, clip or sound. */
export interface MediaBytes {
  /** Such as "image/png". */
  mediaType: string
  data: Uint8Array
}

/** Media that a model made: themselves, or where they can be fetched. */
export type MediaSource = MediaBytes | { url: string }
