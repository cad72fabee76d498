import { ATTACHMENT_COPY, type EngineClient, UPLOAD_MAX_BYTES } from '@pelmoria/contract'
import { fileLabel, readBase64 } from './read-file'

const UPLOAD_PIECE_BYTES = 1024 * 1024
const TRIES = 3
/** Connection errors after which a chunk is sent again. */
const RETRY: readonly unknown[] = ['timeout', 'disconnected']

/** Thrown if the engine is too old to accept uploads. */
export class UploadUnsupported extends Error {}
export class UploadCancelled extends Error {}

const codeOf = (error: unknown) => (error as { code?: unknown } | null)?.code

/** Uploads a file to the PC before its message is sent. Returns the id to put into the message. */
export const uploadFile = async (
  client: EngineClient,
  file: File,
  progress?: (sentBytes: number) => void,
  stopped?: () => boolean,
): Promise<string> => {
  if (file.size > UPLOAD_MAX_BYTES) throw new Error(ATTACHMENT_COPY.uploadTooBig)
  const { id } = await client
    .call('upload.begin', { ...fileLabel(file), size: file.size })
    .catch((error: unknown) => {
      throw codeOf(error) === 'pc_only' ? new UploadUnsupported() : error
    })
  try {
    let sent = 0
    while (sent < file.size) {
      if (stopped?.()) throw new UploadCancelled()
      const data = await readBase64(file.slice(sent, sent + UPLOAD_PIECE_BYTES))
      sent = await sendPiece(client, { id, offset: sent, data })
      progress?.(sent)
    }
    return id
  } catch (error) {
    client.call('upload.abort', { id }).catch(() => {}) // the PC deletes an unfinished upload after a day anyway
    throw error
  }
}

const sendPiece = async (
  client: EngineClient,
  piece: { id: string; offset: number; data: string },
): Promise<number> => {
  for (let tries = 1; ; tries++) {
    try {
      return (await client.call('upload.chunk', piece)).received
    } catch (error) {
      if (tries === TRIES || !RETRY.includes(codeOf(error))) throw error
    }
  }
}
