/*
 * Derives a file's type from its extension and decides from a type whether the content can be
 * handled as text.
 */
import path from 'node:path'

export const UNKNOWN_TYPE = 'application/octet-stream'

const MIME_BY_EXT: Record<string, string> = {
  '.hwp': 'application/x-hwp',
  '.hwpx': 'application/haansofthwpx',
  '.doc': 'application/msword',
  '.xls': 'application/vnd.ms-excel',
  '.ppt': 'application/vnd.ms-powerpoint',
  '.svg': 'image/svg+xml',
  '.heic': 'image/heic',
  '.mp4': 'video/mp4',
  '.mov': 'video/quicktime',
  '.mp3': 'audio/mpeg',
  '.pdf': 'application/pdf',
  '.txt': 'text/plain',
  '.md': 'text/markdown',
  '.csv': 'text/csv',
  '.json': 'application/json',
  '.html': 'text/html',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.docx': 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  '.xlsx': 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  '.pptx': 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
  '.zip': 'application/zip',
}

/**
 * The case of the extension does not matter: 'A.PDF' gives application/pdf. Only the last
 * extension counts, so 'a.tar.gz' is looked up as '.gz' and ends as UNKNOWN_TYPE.
 */
export const mimeOf = (file: string): string => MIME_BY_EXT[path.extname(file).toLowerCase()] ?? UNKNOWN_TYPE

/**
 * Types of docx, xlsx and pptx contain "xml" in "openxmlformats" although the files are zip
 * archives, hence the exclusion. image/svg+xml does count as text.
 */
export const isText = (mimeType: string): boolean =>
  mimeType.startsWith('text/') ||
  (/json|xml|javascript|yaml|csv/.test(mimeType) && !/officedocument|vnd\.ms-/.test(mimeType))
