/** An encoded picture, clip or sound. */
export interface MediaBytes {
  /** Such as "image/png". */
  mediaType: string
  data: Uint8Array
}
