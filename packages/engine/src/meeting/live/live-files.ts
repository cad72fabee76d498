/** The live transcript and the questions of a meeting, in its folder. */
import { appendFileSync } from 'node:fs'
import path from 'node:path'
import { fields, isRecord, type LiveLine, type MeetingAsk, parseJson } from '@pelmoria/contract'
import { readIfPresent, writeFileDurableSync } from '../../core'

const LINES_FILE = 'live.jsonl'
const ASKS_FILE = 'asks.json'

const textOf = (dir: string, name: string): string => readIfPresent(path.join(dir, name))?.toString() ?? ''

export const appendLine = (dir: string, line: LiveLine): void => {
  try {
    appendFileSync(path.join(dir, LINES_FILE), `${JSON.stringify(line)}\n`)
  } catch {
    // A lost line is harmless: the minutes are made from the audio.
  }
}

export const readLines = (dir: string): LiveLine[] =>
  textOf(dir, LINES_FILE)
    .split('\n')
    .flatMap((line) => {
      const { start, end, text } = fields(parseJson(line))
      return typeof start === 'number' && typeof end === 'number' && typeof text === 'string'
        ? [{ start, end, text }]
        : []
    })

/** Empty for a file that does not parse. Throws when the file cannot be read, so that it is not overwritten. */
export const readAsks = (dir: string): MeetingAsk[] => {
  const asks = parseJson(textOf(dir, ASKS_FILE))
  return Array.isArray(asks) ? asks.filter((ask): ask is MeetingAsk => isRecord(ask)) : []
}

export const writeAsks = (dir: string, asks: MeetingAsk[]): void =>
  writeFileDurableSync(path.join(dir, ASKS_FILE), JSON.stringify(asks))
