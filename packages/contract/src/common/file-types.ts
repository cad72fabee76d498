// The media type of a file, by its name or by its first bytes.
const TYPES = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  webp: 'image/webp',
  svg: 'image/svg+xml',
  heic: 'image/heic',
  mp4: 'video/mp4',
  mov: 'video/quicktime',
  webm: 'video/webm',
  mp3: 'audio/mpeg',
  wav: 'audio/wav',
  m4a: 'audio/mp4',
  ogg: 'audio/ogg',
  pdf: 'application/pdf',
  txt: 'text/plain',
  md: 'text/markdown',
  csv: 'text/csv',
  json: 'application/json',
  html: 'text/html',
  zip: 'application/zip',
  hwp: 'application/x-hwp',
  hwpx: 'application/haansofthwpx',
  doc: 'application/msword',
  xls: 'application/vnd.ms-excel',
  ppt: 'application/vnd.ms-powerpoint',
  docx: 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  pptx: 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
} as const

type FileType = (typeof TYPES)[keyof typeof TYPES]

export const UNKNOWN_TYPE = 'application/octet-stream'

export const typeOfName = (name: string): string => {
  const extension = /\.(\w+)$/.exec(name)?.[1]?.toLowerCase() ?? ''
  return Object.hasOwn(TYPES, extension) ? TYPES[extension as keyof typeof TYPES] : UNKNOWN_TYPE
}

export const extensionOf = (mediaType: string): string | undefined =>
  Object.entries(TYPES).find(([, type]) => type === mediaType)?.[0]

/** The number of bytes that `typeOfBytes` reads. */
export const SNIFF_BYTES = 16

/** Detects pictures, videos and sounds by their first bytes, since file names and declared types may be wrong. */
export const typeOfBytes = (bytes: Uint8Array) => {
  const head = String.fromCharCode(...bytes.subarray(0, SNIFF_BYTES))
  const found = SIGNATURES.find(([pattern]) => pattern.test(head))
  return found?.[1] ?? null
}

/**
 * The first match counts. "ftyp" begins an ISO media file such as MP4 or QuickTime; its brand follows. In PNG and WebM the
 * dot stands for the control character 0x1A.
 */
const SIGNATURES = [
  [/^\x89PNG\r\n.\n/s, 'image/png'],
  [/^\xff\xd8\xff/, 'image/jpeg'],
  [/^GIF8[79]a/, 'image/gif'],
  [/^RIFF.{4}WEBP/s, 'image/webp'],
  [/^.{4}ftypqt {2}/s, 'video/quicktime'],
  [/^.{4}ftypM4[AB] /s, 'audio/mp4'],
  [/^.{4}ftyp.{4}/s, 'video/mp4'],
  [/^.E\xdf\xa3/s, 'video/webm'],
  [/^RIFF.{4}WAVE/s, 'audio/wav'],
  [/^OggS/, 'audio/ogg'],
  [/^ID3|^\xff[\xe0-\xff]./s, 'audio/mpeg'],
] as const satisfies [RegExp, FileType][]
