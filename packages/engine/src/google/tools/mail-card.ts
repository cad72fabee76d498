import { lstatSync, realpathSync } from 'node:fs'
import path from 'node:path'
import { type Fields, fields } from '@pelmoria/contract'
import { attachPath } from '../gmail/mail-files'
import { CARD_TEXTS } from './texts'

const LINE_MAX = 4000

/** A value on one line, so that it cannot imitate other lines of the card. */
export const oneLine = (value: unknown): string => {
  const text = typeof value === 'string' ? value : JSON.stringify(value)
  const flat = text.replace(/(?:[\s\x7f]|[^ -\u{10FFFF}])+/gu, ' ').trim()
  return flat.length <= LINE_MAX ? flat : flat.slice(0, LINE_MAX) + CARD_TEXTS.more(flat.length - LINE_MAX)
}

const formatSize = (bytes: number): string => {
  if (bytes < 1024) return `${bytes}B`
  return bytes < 1024 ** 2 ? `${(bytes / 1024).toFixed(1)}KB` : `${(bytes / 1024 ** 2).toFixed(1)}MB`
}

const orUndefined = <Value>(read: () => Value): Value | undefined => {
  try {
    return read()
  } catch {
    return undefined // the card says that it is missing
  }
}

const fileLine = (given: string, cwd: string): { text: string; bytes: number } => {
  const file = attachPath(given, cwd)
  const entry = orUndefined(() => lstatSync(file))
  const real = orUndefined(() => realpathSync.native(file))
  const target = real && real !== file ? ` → ${oneLine(real)}` : ''
  const leftOut = (why: string) => ({ text: `· ${oneLine(given)} — ${why}`, bytes: 0 })
  if (!entry) return leftOut(CARD_TEXTS.missing)
  if (entry.isSymbolicLink()) return leftOut(CARD_TEXTS.link + target)
  if (!entry.isFile()) return leftOut(CARD_TEXTS.notFile)
  return {
    text: `· ${oneLine(path.basename(file))} (${formatSize(entry.size)}) — ${oneLine(file)}${target}`,
    bytes: entry.size,
  }
}

const attachmentLines = (attachments: unknown, cwd: string): string[] => {
  if (!Array.isArray(attachments) || attachments.some((given) => typeof given !== 'string')) {
    return [CARD_TEXTS.odd(oneLine(attachments))]
  }
  const files = attachments.map((given) => fileLine(given, cwd))
  const total = files.reduce((sum, { bytes }) => sum + bytes, 0)
  return [CARD_TEXTS.files(files.length, formatSize(total)), ...files.map(({ text }) => text)]
}

/** Whether the mail has attachments. A value that is not a list counts as some. */
export const hasAttachments = ({ attachments }: Fields): boolean =>
  attachments !== undefined && !(Array.isArray(attachments) && attachments.length === 0)

/** Who gets a mail, and which files leave the PC with it. */
export const mailLines = (input: unknown, { cwd }: { cwd: string }): string[] => {
  const { to, cc, bcc, attachments } = fields(input)
  return [
    CARD_TEXTS.to(oneLine(to ?? '')),
    ...(cc ? [CARD_TEXTS.cc(oneLine(cc))] : []),
    ...(bcc ? [CARD_TEXTS.bcc(oneLine(bcc))] : []),
    ...(hasAttachments(fields(input)) ? attachmentLines(attachments, cwd) : []),
  ]
}

/** The path of the file to upload. It may get another name in Drive. */
export const uploadLine = (file: unknown, cwd: string): string =>
  typeof file === 'string' ? oneLine(attachPath(file, cwd)) : ''

export const sharedLine = (input: unknown): string => {
  const { email, role } = fields(input)
  return CARD_TEXTS.shared(oneLine(email ?? ''), CARD_TEXTS.roles.get(role) ?? oneLine(role ?? ''))
}
