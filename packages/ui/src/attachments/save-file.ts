import type { FileInput } from '@pelmoria/contract'

/** Browsers may still read a large file long after the click, so its object URL must stay valid. */
const ADDRESS_LIFE_MS = 60_000

/** Saves a file to the browser's download folder. */
export const saveBlob = (blob: Blob, name: string): void => {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(blob)
  link.download = name
  link.rel = 'noopener'
  link.click()
  setTimeout(() => URL.revokeObjectURL(link.href), ADDRESS_LIFE_MS)
}

export const saveFile = ({ name, mediaType, data }: FileInput): void =>
  saveBlob(new Blob([bytesOf(data)], { type: mediaType || 'application/octet-stream' }), name)

/** The native decoder blocks the page only a third as long as the loop below. Older browsers lack it. */
const { fromBase64 } = Uint8Array as { fromBase64?: (base64: string) => Uint8Array<ArrayBuffer> }

export const bytesOf = (base64: string): Uint8Array<ArrayBuffer> => {
  if (fromBase64) return fromBase64(base64)
  const letters = atob(base64)
  const bytes = new Uint8Array(letters.length)
  for (let index = 0; index < letters.length; index++) bytes[index] = letters.charCodeAt(index)
  return bytes
}
