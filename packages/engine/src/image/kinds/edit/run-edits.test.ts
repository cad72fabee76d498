// Runs the free kinds on real pictures.
import { copyFileSync, symlinkSync } from 'node:fs'
import path from 'node:path'
import type { FlowNode } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { NANUM, NANUM_BOLD, testWithFonts } from '../../../../testing/fonts'
import { testRun } from '../../../../testing/image-run-context'
import { difference, testPicture } from '../../../../testing/pictures'
import { tempFolder } from '../../../../testing/temp-db'
import type { MediaValue } from '../../flow/flow-value'
import { png, readRaster } from '../../media/raster-files'
import { parseColor } from '../../pixels/color'
import { solid } from '../../pixels/composite'
import type { Raster } from '../../pixels/raster'
import { EDIT_KINDS } from './edit-kinds'

const plain = (width: number, height: number, color: string): Raster =>
  solid(width, height, parseColor(color) ?? { r: 0, g: 0, b: 0, a: 0 })

/**
 * Runs one node of a free kind with pictures on its ports and returns the decoded results. Each
 * call gets a new folder unless the test passes one.
 */
const run = async (
  kind: keyof typeof EDIT_KINDS,
  params: FlowNode['params'],
  ports: Record<string, Raster[]>,
  cwd = tempFolder(),
): Promise<Raster[]> => {
  const { context, value } = testRun({ kind, params }, { cwd })
  for (const [port, pictures] of Object.entries(ports)) {
    context.inputs[port] = pictures.map((picture) => value(png(picture)))
  }
  const { values } = await EDIT_KINDS[kind].run(context)
  // The price of a run is planned with this number of results, so it must be right.
  const arriving = Math.max(0, ...Object.values(ports).map((pictures) => pictures.length))
  // A kind without `makes` has to return exactly one value.
  expect(values).toHaveLength(EDIT_KINDS[kind].makes?.(context.node, arriving) ?? 1)
  return Promise.all((values as MediaValue[]).map(readRaster))
}

const [white, red, blue] = [plain(20, 10, '#fff'), plain(4, 4, '#f00'), plain(4, 4, '#00f')]
const pixel = ({ width, data }: Raster, x: number, y: number) => [
  ...data.subarray((y * width + x) * 4).slice(0, 4),
]

test('one base takes each of several layers; the higher port lies on top', async () => {
  const made = await run(
    'composite',
    {},
    { base: [white], layer2: [red, blue], layer1: [plain(9, 4, '#0f0')] },
  )
  // The small layers cover x 8–12 and the green one is 9 wide, all centered on the base. So (10,
  // 5) shows the top layer, (6, 5) the green one below it and (0, 0) the base. `layer2` is listed
  // first above, which shows that the order of the keys does not matter.
  expect(made.map((one) => [pixel(one, 10, 5), pixel(one, 6, 5), pixel(one, 0, 0)])).toEqual([
    [
      [255, 0, 0, 255],
      [0, 255, 0, 255],
      [255, 255, 255, 255],
    ],
    [
      [0, 0, 255, 255],
      [0, 255, 0, 255],
      [255, 255, 255, 255],
    ],
  ])
  // Two bases and three layers cannot be paired, as both numbers are above one and differ.
  await expect(run('composite', {}, { base: [white, red], layer1: [red, blue, red] })).rejects.toThrow(
    '여러 장 들어온 입력끼리 장 수가 달라요',
  )
})

test('without a base there is a plain canvas, or a clear fault', async () => {
  expect(await run('composite', { width: 3, height: 2, background: '#00ff0080' }, {})).toEqual([
    plain(3, 2, '#00ff0080'),
  ])
  // A base port that is there but empty is a fault, unlike a missing one, which gives the canvas
  // above.
  await expect(run('composite', {}, { base: [], layer1: [red] })).rejects.toThrow(
    '앞 단계에서 온 이미지가 없어요',
  )
})

test('a mask of another size cuts pictures out', async () => {
  const photo = testPicture(40, 20)
  const [mask] = await run(
    'mask',
    { shapes: [{ type: 'rect', x: 0, y: 0, w: 0.5, h: 1 }] },
    { image: [white] },
  )
  if (!mask) throw new Error('no mask')
  // The rectangle covers the left half of a picture 20 wide, so x 9 is the last white column and x
  // 10 the first black one.
  expect([pixel(mask, 9, 5), pixel(mask, 10, 5)]).toEqual([
    [255, 255, 255, 255],
    [0, 0, 0, 255],
  ])
  const [cut, kept] = await run('cutout', {}, { image: [photo, white], mask: [mask] })
  const [inverted] = await run('cutout', { invert: true }, { image: [photo], mask: [mask] })
  // Compares the alpha of the first and last pixel in the top row. For a width of 40 these are
  // bytes 3 and 159. The left half stays and the right half goes, or the reverse when inverted,
  // also on the photo that is twice the mask's size.
  expect([cut, kept, inverted].map((one) => one && [one.data[3], one.data[one.width * 4 - 1]])).toEqual([
    [255, 0],
    [255, 0],
    [0, 255],
  ])
  await expect(run('cutout', {}, { image: [white, red], mask: [mask, mask, mask] })).rejects.toThrow(
    '이미지 2장과 마스크 3장을 짝지을 수 없어요 (한 장이거나 같은 수여야 해요)',
  )
})

testWithFonts('an emoji that cannot be written on a picture is named', async () => {
  const { context, value, notes } = testRun({ kind: 'text', params: { text: '글 \u{1fffd}' } })
  context.inputs.image = [value(png(white))]
  // The run has to finish: the emoji is left out with a note instead of an error.
  await EDIT_KINDS.text.run(context)
  expect(notes).toEqual(['이 PC의 글꼴로 그릴 수 없는 이모지는 빼고 그려요: \u{1fffd}'])
})

testWithFonts("text is written on each picture, in a font of the conversation's folder", async () => {
  const cwd = tempFolder()
  const font = path.join(cwd, 'my.ttf')
  // The font is a copy, so that the test can replace it later under the same name.
  copyFileSync(NANUM, font)
  const write = (name: string, ...image: Raster[]) =>
    run('text', { text: '글', font: name, size: 0.9 }, { image }, cwd)
  const black = plain(60, 60, '#000')
  const [thin, other] = await write('my.ttf', black, white)
  if (!thin) throw new Error('no picture')
  // Some text must reach full contrast on the black picture, and the second result keeps the width
  // of its own input.
  expect([difference(thin, black).most, other?.width]).toEqual([255, 20])

  const salt = () => EDIT_KINDS.text.salt?.({ params: { font: 'my.ttf' } } as unknown as FlowNode, cwd)
  const before = await salt()
  copyFileSync(NANUM_BOLD, font)
  // The node's parameters are the same both times, so the changed contents of the file alone must
  // change the salt.
  expect(await salt()).not.toBe(before)
  const [bold] = await write('my.ttf', black)
  // The new file must really be used for drawing, not a font remembered under the same path.
  expect(bold && difference(bold, thin).mean).toBeGreaterThan(1)

  // The link points to a font inside the folder and is refused all the same.
  symlinkSync(font, path.join(cwd, 'link.ttf'))
  for (const [name, fault] of [
    ['../my.ttf', '글꼴 파일은 이 대화의 폴더 안에 있어야 해요'],
    ['link.ttf', '글꼴 파일 경로에 링크가 있어서 읽지 않았어요'],
    ['none.ttf', '글꼴 파일을 찾지 못했어요'],
  ] as const) {
    await expect(write(name, black)).rejects.toThrow(fault)
  }
})
