import type { UploadSlot } from '@pelmoria/contract'

/** The storage returns this status if an earlier attempt has already stored the file. */
const ALREADY_STORED = 412

export type PutFile = typeof putRoomFile

/**
 * Uploads a file with `XMLHttpRequest`: it streams the file from the disk and, unlike `fetch`, reports the progress.
 */
export const putRoomFile = (
  { url, headers }: UploadSlot,
  file: Blob,
  onProgress: (share: number) => void,
  signal?: AbortSignal,
): Promise<void> =>
  new Promise((resolve, reject) => {
    const request = new XMLHttpRequest()
    const failed = () => reject(new Error('upload_failed'))
    const aborted = () => reject(new Error('upload_aborted'))
    if (signal?.aborted) return aborted()
    request.open('PUT', url)
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value)
    request.upload.onprogress = ({ lengthComputable, loaded, total }) => {
      if (lengthComputable && total > 0) onProgress(loaded / total)
    }
    request.onload = () => {
      const { status } = request
      if ((status < 200 || status > 299) && status !== ALREADY_STORED) return failed()
      onProgress(1)
      resolve()
    }
    request.onerror = failed
    request.onabort = aborted
    signal?.addEventListener('abort', () => request.abort())
    request.send(file)
  })
