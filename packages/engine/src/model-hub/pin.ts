import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'

/** What a file must hash to: the SHA-256 of its bytes, or its git blob id. */
export type Pin = `sha256:${string}` | `git:${string}`

/** Whether the file has the pinned hash. False if the pin itself is malformed. */
export const hasPinnedHash = async (
  file: string,
  size: number,
  pin: string,
  signal?: AbortSignal,
): Promise<boolean> => {
  const [, kind, digest = ''] = /^(sha256|git):(.+)$/.exec(pin) ?? []
  if (!kind) return false
  const hash = kind === 'git' ? createHash('sha1').update(`blob ${size}\0`) : createHash('sha256')
  for await (const chunk of createReadStream(file, { highWaterMark: 1 << 20, signal })) {
    hash.update(chunk)
  }
  return hash.digest('hex') === digest.toLowerCase()
}
