import { lstatSync, realpathSync } from 'node:fs'
import path from 'node:path'
import { fields } from '@pelmoria/contract'
import { GOOGLE_UPLOAD, hasAttachments, SEND_MAIL } from '../../approvals'
import { attachPath } from '../gmail/mail-files'
import type { FoundItems } from './found-items'
import { CARD_TEXTS } from './texts'

const SHARE_FILE = 'mcp__google__share_file'
const LINE_MAX = 4000

/** A value on one line, so that it cannot pass for other lines of the card. */
const line = (value: unknown): string => {
  const text = typeof value === 'string' ? value : JSON.stringify(value)
  const flat = text.replace(/(?:[\s\x7f]|[^ -\u{10FFFF}])+/gu, ' ').trim()
  return flat.length <= LINE_MAX ? flat : flat.slice(0, LINE_MAX) + CARD_TEXTS.more(flat.length - LINE_MAX)
}

const size = (bytes: number): string => {
  if (bytes < 1024) return `${bytes}B`
  return bytes < 1024 ** 2 ? `${(bytes / 1024).toFixed(1)}KB` : `${(bytes / 1024 ** 2).toFixed(1)}MB`
}

const orNone = <Value>(look: () => Value): Value | undefined => {
  try {
    return look()
  } catch {
    return undefined // the card says that it is missing
  }
}

const fileLine = (given: string, cwd: string): { text: string; bytes: number } => {
  const file = attachPath(given, cwd)
  const entry = orNone(() => lstatSync(file))
  const real = orNone(() => realpathSync.native(file))
  const target = real && real !== file ? ` → ${line(real)}` : ''
  const leftOut = (why: string) => ({ text: `· ${line(given)} — ${why}`, bytes: 0 })
  if (!entry) return leftOut(CARD_TEXTS.missing)
  if (entry.isSymbolicLink()) return leftOut(CARD_TEXTS.link + target)
  if (!entry.isFile()) return leftOut(CARD_TEXTS.notFile)
  return {
    text: `· ${line(path.basename(file))} (${size(entry.size)}) — ${line(file)}${target}`,
    bytes: entry.size,
  }
}

const attachmentLines = (attachments: unknown, cwd: string): string[] => {
  if (!Array.isArray(attachments) || attachments.some((given) => typeof given !== 'string')) {
    return [CARD_TEXTS.odd(line(attachments))]
  }
  const files = attachments.map((given) => fileLine(given, cwd))
  const total = files.reduce((sum, { bytes }) => sum + bytes, 0)
  return [CARD_TEXTS.files(files.length, size(total)), ...files.map(({ text }) => text)]
}

/** The lines of an approval card that say who gets a mail or a file, and which files leave the PC. */
export const mailCardBody = (tool: string, input: unknown, cwd: string, found: FoundItems): string | null => {
  const { to, cc, bcc, attachments, id, email, role, path } = fields(input)
  const withFiles = hasAttachments(tool, input)
  if (tool === SEND_MAIL || withFiles) {
    return [
      CARD_TEXTS.to(line(to ?? '')),
      ...(cc ? [CARD_TEXTS.cc(line(cc))] : []),
      ...(bcc ? [CARD_TEXTS.bcc(line(bcc))] : []),
      ...(withFiles ? attachmentLines(attachments, cwd) : []),
    ].join('\n')
  }
  // In the Drive it may get another name.
  if (tool === GOOGLE_UPLOAD) return typeof path === 'string' ? line(attachPath(path, cwd)) : null
  if (!tool.startsWith('mcp__google__')) return null
  // What is read, shared or trashed stands in the call as an id only.
  const may = CARD_TEXTS.roles.get(role) ?? line(role ?? '')
  return [line(found.titleOf(id)), tool === SHARE_FILE && CARD_TEXTS.shared(line(email ?? ''), may)]
    .filter(Boolean)
    .join('\n')
}
