import { statSync } from 'node:fs'
import { join, relative, resolve } from 'node:path'
import { composed, isWithin } from '../../core'
import type { SessionState } from '../state/session-state'
import type { TurnRecord } from '../state/turn-record'

/** The path relative to the folder; null when it lies outside. */
const pathInside = (folder: string, path: string): string | null => {
  const file = resolve(folder, path)
  return isWithin(folder, file) ? relative(composed(folder), composed(file)) : null
}

/** Records a file that the agent wrote, if it lies in the conversation's folder. */
export const addCreatedFile = ({ cwd, historyState }: SessionState, path: string): void => {
  const inside = pathInside(cwd, path)
  if (inside !== null) historyState.addCreatedFile(join(cwd, inside))
}

/** Agents create these files by running programs, so no tool call names them. A Korean particle may follow the name. */
const MADE_BY_PROGRAMS = /\.(?:pdf|docx?|xlsx?|pptx?|hwpx?|od[tsp]|rtf|csv|tsv|zip|epub)(?![a-z0-9])/gi
const NAME_START = /(?<=^|[\s`"'“‘(<[*:|])[^\s`"'“‘(<[*:|]/g
const MAX_NAMES = 20
const MAX_WORDS = 12

const wasWritten = (file: string, since: number): boolean => {
  try {
    const status = statSync(file)
    return status.isFile() && Math.max(status.mtimeMs, status.ctimeMs) >= since
  } catch {
    return false // no such file, or an invalid name
  }
}

/** Records the documents that the turn's answer names and that were written during the turn. */
export const addNamedFiles = (session: SessionState, { answer, posted, at }: TurnRecord): void => {
  const text = `${posted ?? ''}\n${answer ?? ''}`
  for (const { 0: extension, index } of [...text.matchAll(MADE_BY_PROGRAMS)].slice(0, MAX_NAMES)) {
    const line = text.slice(text.lastIndexOf('\n', index) + 1, index)
    // A file name may contain spaces, so try each preceding word as its start.
    const starts = [...line.matchAll(NAME_START)].slice(-MAX_WORDS)
    const names = starts.map((start) => line.slice(start.index) + extension)
    // Only paths inside the folder are checked: Windows would take the "//example.com/a.pdf" of a web address for a
    // file on another computer.
    const inside = names.filter((one) => pathInside(session.cwd, one) !== null)
    const name = inside.find((one) => wasWritten(resolve(session.cwd, one), at))
    if (name) addCreatedFile(session, name)
  }
}
