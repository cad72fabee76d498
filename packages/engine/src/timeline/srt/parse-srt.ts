/*
 * Turns the bytes of an SRT file into cues that are in order and do not overlap. The text is
 * decoded and split into blocks, each block becomes a cue or a reason for skipping it, and a
 * second pass over the sorted cues trims overlaps. Times are whole units in between, frames or
 * milliseconds, and become seconds only at the end. A bad cue is skipped and listed, while a file
 * that is too big, unreadable, too long or without a usable cue throws.
 */
import {
  frameOf,
  type SkippedCue,
  type SubtitleCue,
  secondsOf,
  TIMELINE_MAX_SECONDS,
} from '@pelmoria/contract'
import { decodeSrt } from './decode-srt'
import { SKIPPED, SRT_COPY, SRT_LINE_MAX, SRT_LINES_MAX, SRT_MAX_CUES } from './texts'

export const SRT_MAX_BYTES = 1024 * 1024
const SRT_SKIPPED_KEPT = 20
const TEXT_MAX = 500

const SRT_INDEX = /^\d{1,6}$/
const TIME = String.raw`(\d{1,2}):([0-5]\d):([0-5]\d)[,.](\d{3})`
/**
 * Groups 1 to 4 are the start and 5 to 8 the end, which `readCue` slices by position. The optional
 * coordinates must stay without groups.
 */
const SRT_TIME = new RegExp(String.raw`^${TIME} --> ${TIME}(?: X1:\d+ X2:\d+ Y1:\d+ Y2:\d+)?$`)
/** Formatting and positions, which are removed from the text. */
const SRT_TAGS = /<\/?[ibu]>|<font(?:\s[^<>]*)?>|<\/font>|\{\\an[1-9]\}/gi

export interface ReadSrt {
  cues: SubtitleCue[]
  /** Only the first skipped cues; `skippedCount` counts all. */
  skipped: SkippedCue[]
  skippedCount: number
}

interface Block {
  /** The position in the file, starting with 1. */
  number: number
  line: number
  lines: string[]
}

interface Cue extends Block {
  start: number
  end: number
  text: string
}

/** With `fps`, times are rounded to frames, else to milliseconds. */
export const parseSrt = (bytes: Uint8Array, fps?: number): ReadSrt => {
  if (bytes.length > SRT_MAX_BYTES) throw new Error(SRT_COPY.tooBig)
  const toUnits = (seconds: number): number => (fps ? frameOf(seconds, fps) : Math.round(seconds * 1000))
  // Rounds to microseconds, so that the division leaves no long fractions.
  const toSeconds = (unit: number): number =>
    Math.round((fps ? secondsOf(unit, fps) : unit / 1000) * 1e6) / 1e6
  const skipped: SkippedCue[] = []
  let skippedCount = 0
  const skip = ({ number, line }: Block, why: string): void => {
    skippedCount += 1
    if (skipped.length < SRT_SKIPPED_KEPT) skipped.push({ cue: number, line, why })
  }

  const read: Cue[] = []
  for (const block of blocksOf(decodeSrt(bytes))) {
    const cue = readCue(block, toUnits, fps ? SKIPPED.shortFrame : SKIPPED.short)
    if (typeof cue === 'string') skip(block, cue)
    else read.push(cue)
  }
  // Counts the readable cues before overlaps are removed, so covered ones count too.
  if (read.length > SRT_MAX_CUES) throw new Error(SRT_COPY.tooMany)

  const cues: SubtitleCue[] = []
  let previousEnd = 0
  for (const cue of read.sort((a, b) => a.start - b.start)) {
    // Where cues overlap, the earlier one keeps its time and the later one starts at its end. At
    // 30 fps, after a cue of frames 30 to 120, one of 60 to 150 becomes 120 to 150, and one of 60
    // to 90 is skipped.
    const start = Math.max(cue.start, previousEnd)
    if (cue.end - start < 1) {
      skip(cue, SKIPPED.covered)
      continue
    }
    const at = toSeconds(start)
    cues.push({ at, duration: toSeconds(cue.end - start), text: cue.text })
    // Cannot move backwards, since a cue that gets here ends at least one unit after
    // `previousEnd`.
    previousEnd = cue.end
  }
  if (cues.length === 0) throw new Error(SRT_COPY.none)
  // Sorted again by position, since covered cues are added after the unreadable ones and in order
  // of time.
  return { cues, skipped: skipped.sort((a, b) => a.cue - b.cue), skippedCount }
}

/** Splits the text at blank lines, and removes the cues' numbers. */
const blocksOf = (text: string): Block[] => {
  const blocks: Block[] = []
  let open: Block | undefined
  text.split(/\r\n|\r|\n/).forEach((line, i) => {
    if (line.trim() === '') {
      open = undefined
    } else if (open) {
      open.lines.push(line)
    } else {
      open = { number: blocks.length + 1, line: i + 1, lines: [line] }
      blocks.push(open)
    }
  })
  // A number is removed only if another line follows, and `line` then points to the time. A block
  // that is just a number stays and is skipped for its missing time.
  return blocks.map((block) =>
    block.lines.length > 1 && SRT_INDEX.test(block.lines[0]?.trim() ?? '')
      ? { ...block, line: block.line + 1, lines: block.lines.slice(1) }
      : block,
  )
}

const secondsAt = ([hours, minutes, seconds, ms]: string[]): number =>
  Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds) + Number(ms) / 1000

/** Returns the cue, or the reason why it cannot be used. */
const readCue = (block: Block, toUnits: (seconds: number) => number, tooShort: string): Cue | string => {
  const [head = '', ...lines] = block.lines
  const time = SRT_TIME.exec(head.trim())
  if (!time) return SKIPPED.time
  if (lines.length === 0) return SKIPPED.empty
  if (lines.length > SRT_LINES_MAX) return SKIPPED.lines
  const from = secondsAt(time.slice(1, 5))
  const to = secondsAt(time.slice(5, 9))
  if (from > TIMELINE_MAX_SECONDS || to > TIMELINE_MAX_SECONDS) return SKIPPED.late
  const start = toUnits(from)
  const end = toUnits(to)
  // Rounding can make a cue vanish: 1.000 to 1.010 s is frame 30 to frame 30 at 30 fps.
  if (to <= from || end - start < 1) return tooShort
  // Tabs become spaces first, since the next check would refuse them as control characters.
  const clean = lines.map((line) => line.replace(SRT_TAGS, '').replaceAll('\t', ' ').trimEnd())
  if (clean.some((line) => /\p{Cc}/u.test(line))) return SKIPPED.control
  // Spreading counts code points, so a letter outside the basic plane counts as one, not two.
  if (clean.some((line) => [...line].length > SRT_LINE_MAX)) return SKIPPED.line
  const text = clean.join('\n').trim()
  if (text === '') return SKIPPED.empty
  return [...text].length > TEXT_MAX ? SKIPPED.long : { ...block, start, end, text }
}
