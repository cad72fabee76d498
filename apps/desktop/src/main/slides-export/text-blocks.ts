// The text of a drawn slide, as blocks for text boxes. Positions and sizes are in CSS pixels.

import { fields } from '@pelmoria/contract'

export const TEXT_LIMITS = { blocks: 300, runs: 60, runChars: 2000, fontSizes: [1, 1000] } as const

const ALIGNS = ['left', 'center', 'right', 'justify'] as const
const NORMAL_LINE_HEIGHT = 1.25

export interface TextRun {
  /** Empty for a line break. */
  text: string
  size: number
  bold: boolean
  italic: boolean
  underline: boolean
  strike: boolean
  /** RRGGBB. */
  color: string
  alpha: number
  font: string
  /** The letter spacing in pixels. */
  letter: number
  br: boolean
}

export interface TextBlock {
  x: number
  y: number
  w: number
  h: number
  align: (typeof ALIGNS)[number]
  lineHeight: number | null
  runs: TextRun[]
}

/** Removes the characters that XML 1.0 forbids. */
export const xmlSafe = (text: string): string =>
  text.replace(/[^\t\n\r\u0020-\ud7ff\ue000-\ufffd\u{10000}-\u{10ffff}]/gu, '')

const numberWithin = (value: unknown, min: number, max: number): number | null =>
  typeof value === 'number' && value >= min && value <= max ? value : null

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')

const cleanRun = (raw: unknown): TextRun[] => {
  const run = fields(raw)
  const br = run.br === true
  const text = xmlSafe(textOf(run.text).slice(0, TEXT_LIMITS.runChars))
  const size = numberWithin(run.size, ...TEXT_LIMITS.fontSizes)
  const color = textOf(run.color)
  if ((!text && !br) || size === null || !/^[0-9a-f]{6}$/i.test(color)) return []
  return [
    {
      text,
      size,
      bold: run.bold === true,
      italic: run.italic === true,
      underline: run.underline === true,
      strike: run.strike === true,
      color: color.toUpperCase(),
      alpha: numberWithin(run.alpha, 0, 1) ?? 1,
      font: xmlSafe(
        textOf(run.font)
          .replace(/[^\p{L}\p{N} _-]/gu, '')
          .slice(0, 60),
      ),
      letter: numberWithin(run.letter, -50, 200) ?? 0,
      br,
    },
  ]
}

/** Validates the text blocks that a slide's page has returned. */
export const cleanBlocks = (raw: unknown, width: number, height: number): TextBlock[] =>
  (Array.isArray(raw) ? raw.slice(0, TEXT_LIMITS.blocks) : []).flatMap((entry) => {
    const block = fields(entry)
    const [x, y] = [numberWithin(block.x, -width, 2 * width), numberWithin(block.y, -height, 2 * height)]
    const [w, h] = [numberWithin(block.w, 1, 2 * width), numberWithin(block.h, 1, 2 * height)]
    if (x === null || y === null || w === null || h === null || !Array.isArray(block.runs)) return []
    const runs = block.runs.slice(0, TEXT_LIMITS.runs).flatMap(cleanRun)
    if (!runs.some(({ text }) => text.trim())) return []
    const align = ALIGNS.find((known) => known === block.align) ?? 'left'
    return [{ x, y, w, h, align, lineHeight: numberWithin(block.lineHeight, 1, 2000), runs }]
  })

/** Whether the page has wrapped a line. If not, the text box must not wrap either, whatever its font is. */
export const wrapsOnItsOwn = ({ h, lineHeight, runs }: TextBlock): boolean => {
  const pitch = lineHeight ?? NORMAL_LINE_HEIGHT * Math.max(...runs.map(({ size }) => size))
  return Math.max(1, Math.round(h / pitch)) > runs.filter(({ br }) => br).length + 1
}
