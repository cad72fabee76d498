import { type FileHandle, open } from 'node:fs/promises'

const MAX_BOXES = 64
const MOVIE_MAX = 64 * 1024 * 1024

interface Box {
  type: string
  /** Length of the box's header. */
  head: number
  size: number
}

/** In an MP4 box header, size 0 means "up to the end", and size 1 that the real size follows in 64 bits. */
const boxAt = async (file: FileHandle, at: number, end: number): Promise<Box | null> => {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(16), 0, 16, at)
  if (bytesRead < 8) return null
  const type = buffer.toString('latin1', 4, 8)
  const size = buffer.readUInt32BE(0)
  if (size === 0) return { type, head: 8, size: end - at }
  if (size !== 1) return { type, head: 8, size }
  return bytesRead < 16 ? null : { type, head: 16, size: Number(buffer.readBigUInt64BE(8)) }
}

/** The duration in the movie header. */
const secondsOf = (movie: Buffer): number | null => {
  for (let at = 0; at + 8 <= movie.length; ) {
    const size = movie.readUInt32BE(at)
    if (movie.toString('latin1', at + 4, at + 8) === 'mvhd' && at + 40 <= movie.length) {
      const long = movie[at + 8] === 1
      const scale = movie.readUInt32BE(at + (long ? 28 : 20))
      const duration = long ? Number(movie.readBigUInt64BE(at + 32)) : movie.readUInt32BE(at + 24)
      return scale > 0 ? duration / scale : null
    }
    if (size < 8) return null
    at += size
  }
  return null
}

/** Searches the file's boxes for the one that describes the movie. */
const findMovieBox = async (file: FileHandle): Promise<Buffer | null> => {
  const { size: end } = await file.stat()
  let at = 0
  for (let count = 0; count < MAX_BOXES && at + 8 <= end; count++) {
    const box = await boxAt(file, at, end)
    if (!box || box.size < box.head) return null
    if (box.type === 'moov') {
      const body = Buffer.alloc(Math.min(box.size - box.head, end - at - box.head, MOVIE_MAX))
      const { bytesRead } = await file.read(body, 0, body.length, at + box.head)
      return body.subarray(0, bytesRead)
    }
    at += box.size
  }
  return null
}

const readMovieBox = async (path: string): Promise<Buffer | null> => {
  try {
    const file = await open(path)
    try {
      return await findMovieBox(file)
    } finally {
      await file.close()
    }
  } catch {
    return null // missing, unreadable or damaged
  }
}

/** Duration of an MP4 or QuickTime file. Null when it cannot be read. */
export const mp4Seconds = async (path: string): Promise<number | null> => {
  const movie = await readMovieBox(path)
  return movie && secondsOf(movie)
}

/** Whether an MP4 has sound but no picture. Voice recorders on phones write such files, which begin like a video. */
export const isMp4Sound = async (path: string): Promise<boolean> => {
  const movie = (await readMovieBox(path))?.toString('latin1') ?? ''
  const has = (track: 'soun' | 'vide') => new RegExp(`hdlr.{8}${track}`, 's').test(movie)
  return has('soun') && !has('vide')
}
