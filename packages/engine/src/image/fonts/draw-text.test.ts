import { mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, onTestFinished, vi } from 'vitest'
import { EMOJI_FONTS, fontCollection, NANUM, NOTO, testWithFonts as test } from '../../../testing/fonts'
import { difference, magick } from '../../../testing/pictures'
import { tempFolder } from '../../../testing/temp-db'
import { parseColor } from '../pixels/color'
import { solid } from '../pixels/composite'
import type { Raster } from '../pixels/raster'
import { drawText, missingEmoji } from './draw-text'
import type { TextParams } from './text-params'

const WIDTH = 400
const HEIGHT = 200

const plain = (color = '#000'): Raster =>
  solid(WIDTH, HEIGHT, parseColor(color) ?? { r: 0, g: 0, b: 0, a: 0 })

/** The columns and rows that contain pixels unlike the first one. */
const inkOf = ({ data }: Raster, least = 40) => {
  const ink = { left: WIDTH, right: -1, top: HEIGHT, bottom: -1 }
  for (let i = 0; i < WIDTH * HEIGHT; i++) {
    if (Math.abs((data[i * 4] ?? 0) - (data[0] ?? 0)) <= least) continue
    const [x, y] = [i % WIDTH, Math.floor(i / WIDTH)]
    ink.left = Math.min(ink.left, x)
    ink.right = Math.max(ink.right, x)
    ink.top = Math.min(ink.top, y)
    ink.bottom = Math.max(ink.bottom, y)
  }
  return ink
}

const draw = async (params: Partial<TextParams>, on = plain()) => {
  const { image, layout } = await drawText(on, { text: '자막', font: { file: NANUM }, ...params })
  return { image, layout, ink: inkOf(image) }
}

test('letters stand on the pixel rows where another program draws them', async () => {
  for (const [file, ascent] of [
    [NANUM, 0.92],
    [NOTO, 1.16],
  ] as const) {
    const text = '한글 자막'
    const { ink } = await draw({
      ...{ text, font: { file }, size: 0.4, align: 'left', valign: 'top' },
      ...{ x: 20 / WIDTH, y: 30 / HEIGHT },
    })
    const place = `+20+${30 + ascent * 80}`
    const data = magick([
      ...['-size', `${WIDTH}x${HEIGHT}`, 'xc:black', '-fill', 'white', '-font', file, '-pointsize', '80'],
      ...['-annotate', place, text, '-depth', '8', 'rgba:-'],
    ])
    const theirs = inkOf({ width: WIDTH, height: HEIGHT, data })
    expect([ink.top, ink.bottom]).toEqual([theirs.top, theirs.bottom])
    expect(Math.abs(ink.left - theirs.left)).toBeLessThanOrEqual(1)
    expect(Math.abs(ink.right - theirs.right)).toBeLessThanOrEqual(4) // the other program rounds each letter's width
  }
})

test('lines break, and the block hangs on its anchor', async () => {
  const { layout, ink } = await draw({
    text: '첫 줄 둘째 줄',
    ...{ size: 0.2, max_width: 0.35, x: 1, y: 1, align: 'right', valign: 'bottom', line_height: 1.5 },
  })
  expect(layout).toMatchObject({ lines: ['첫 줄', '둘째 줄'], px: 40 })
  const { x, y, width, height } = layout.box
  expect([x + width, y + height, height]).toEqual(
    [WIDTH, HEIGHT, 40 * (1.5 + 0.92 + 0.23)].map((value) => expect.closeTo(value, 6)),
  )
  expect(ink.right).toBeGreaterThan(WIDTH - 10)
  expect(ink.bottom).toBeLessThan(HEIGHT - 1)
  expect(ink.left).toBeGreaterThanOrEqual(Math.floor(x))
})

test('an outline and a made-up bold grow on all sides; a band surrounds the block', async () => {
  const thin = await draw({ size: 0.4 })
  const reach = (ink: typeof thin.ink) => [
    thin.ink.left - ink.left,
    ink.right - thin.ink.right,
    thin.ink.top - ink.top,
    ink.bottom - thin.ink.bottom,
  ]
  const bold = await draw({ size: 0.4, bold: true })
  for (const side of reach(bold.ink)) expect(side).toBeOneOf([2, 3]) // 0.03 of 80 pixels
  const outlined = await draw({ size: 0.4, outline: '#fff', outline_width: 0.1 })
  for (const side of reach(outlined.ink)) expect(side).toBeOneOf([7, 8, 9])
  const none = await draw({ size: 0.4, outline: '#fff', outline_width: 0 })
  expect(difference(none.image, thin.image).most).toBe(0)

  const { ink, layout, image } = await draw({ size: 0.2, box: '#00000080' }, plain('#fff'))
  const { x, y, width, height } = layout.box
  expect(ink).toEqual({
    left: Math.round(x - 16),
    right: Math.round(x + width + 16) - 1,
    top: Math.round(y - 16),
    bottom: Math.round(y + height + 16) - 1,
  })
  expect(image.data[(Math.ceil(y) * WIDTH + Math.ceil(x - 10)) * 4]).toBe(127)
})

test('colours fade with the opacity, and the source stays as it is', async () => {
  const source = plain()
  const { image } = await draw({ size: 1, opacity: 0, box: '#f00', outline: '#0f0' }, source)
  expect(difference(image, source).most).toBe(0)
  const half = await draw({ size: 1, opacity: 0.5, color: 'unreadable' }, source)
  expect(Math.max(...half.image.data.filter((_, i) => i % 4 === 0))).toBe(128)
  expect(difference(source, plain()).most).toBe(0)
})

test('letters in parts are joined, and a tab is a blank', async () => {
  const { image } = await draw({ text: '한 글' })
  const other = await draw({ text: '한\t글'.normalize('NFD') })
  expect(difference(other.image, image).most).toBe(0)
})

test.each([
  ['outlines', ['red blue', 'lime blue']],
  ['pictures', ['red blue', 'red blue']],
] as const)('emoji are drawn from a colour font of %s, between the letters', async (format, expected) => {
  const folder = tempFolder()
  mkdirSync(path.join(folder, 'Fonts'))
  const file = path.join(folder, 'Fonts', 'seguiemj.ttf')
  writeFileSync(file, EMOJI_FONTS[format])
  if (format === 'pictures') writeFileSync(file, fontCollection(file)) // as on macOS
  vi.stubEnv('WINDIR', folder)
  onTestFinished(() => void vi.unstubAllEnvs())
  const params = { font: { file: NANUM }, size: 0.5, color: '#00ff00', align: 'left', x: 0 } as const
  const colors = { '255,0,0': 'red', '0,0,255': 'blue', '0,255,0': 'lime' } as Record<string, string>
  const seen = async (text: string, at: number) => {
    const { image, layout } = await drawText(plain(), { ...params, text }, 'win32')
    const y = Math.round(layout.box.y + 0.6 * layout.px)
    return [at + 25, at + 75].map(
      (x) =>
        colors[
          image.data
            .subarray((y * WIDTH + x) * 4)
            .slice(0, 3)
            .join()
        ],
    )
  }
  const { width } = (await drawText(plain(), { ...params, text: '가' })).layout.box
  for (const [i, emoji] of ['😀', '😃'].entries()) {
    expect((await seen(emoji, 0)).join(' ')).toBe(expected[i])
    expect((await seen(`가${emoji}`, Math.round(width))).join(' ')).toBe(expected[i])
    expect(await missingEmoji({ ...params, text: `가${emoji}🎉` }, 'win32')).toEqual(['🎉'])
  }
})

test('an emoji that no font has is left out and named, and no box stands for it', async () => {
  const drawn = async (text: string) =>
    (await drawText(plain(), { text, font: { file: NANUM } }, 'linux')).image
  for (const [text, same, missing] of [
    ['🎉 자막', '자막', ['🎉']],
    ['자막 👨‍👩‍👧 끝', '자막 끝', ['👨‍👩‍👧']],
    ['1️⃣번 ©', '1번 ©', []],
  ] as const) {
    expect(difference(await drawn(text), await drawn(same)).most).toBe(0)
    expect(await missingEmoji({ text, font: { file: NANUM } }, 'linux')).toEqual(missing)
  }
})
