import type { FileInput } from '@pelmoria/contract'

export const readBase64 = (blob: Blob): Promise<string> =>
  new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result).split(',')[1] ?? '')
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(blob)
  })

/** The name and type under which a file is sent to the engine. */
export const fileLabel = (file: File) => ({
  name: file.name || 'file',
  mediaType: file.type || 'application/octet-stream',
})

export const toFileInput = async (file: File): Promise<FileInput> => ({
  ...fileLabel(file),
  data: await readBase64(file),
})
