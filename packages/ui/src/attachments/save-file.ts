import type { FileInput } from '@pelmoria/contract'

/** Saves a file where the browser puts downloads. */
export const saveFile = ({ name, mediaType, data }: FileInput): void => {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(
    new Blob([bytesOf(data)], { type: mediaType || 'application/octet-stream' }),
  )
  link.download = name
  link.click()
  setTimeout(() => URL.revokeObjectURL(link.href), 1000)
}

const bytesOf = (base64: string): Uint8Array<ArrayBuffer> => {
  const letters = atob(base64)
  const bytes = new Uint8Array(letters.length)
  for (let index = 0; index < letters.length; index++) bytes[index] = letters.charCodeAt(index)
  return bytes
}
