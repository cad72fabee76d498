// Edits with scripted models that return real pictures.
import type { FlowNode } from '@pelmoria/contract'
import { describe, expect, test } from 'vitest'
import { testRun } from '../../../../testing/image-run-context'
import { testPicture } from '../../../../testing/pictures'
import type { MediaValue } from '../../flow/flow-value'
import type { ModelAdapter, ModelRequest } from '../../flow/model-adapter'
import { decode } from '../../media/decode'
import { png, readRaster } from '../../media/raster-files'
import { parseColor } from '../../pixels/color'
import { solid } from '../../pixels/composite'
import { drawShapes } from '../../pixels/edits/draw-shapes'
import { planeToRaster } from '../../pixels/plane'
import type { Raster } from '../../pixels/raster'
import { EDIT_KINDS } from './edit-kinds'

type Kind = 'inpaint' | 'outpaint' | 'remove_bg'

/**
 * A color that cannot be parsed becomes transparent black instead of failing here.
 */
const plain = (width: number, height: number, color: string): Raster =>
  solid(width, height, parseColor(color) ?? { r: 0, g: 0, b: 0, a: 0 })

const n = { type: 'int', min: 1, max: 4, default: 1 } as const

/** Supports masks and transparency, and costs more for larger pictures. */
const native: ModelAdapter = {
  id: 'test/native',
  provider: 'test',
  label: 'Native',
  edits: true,
  masks: true,
  transparent: true,
  maxInputImages: 16,
  params: {
    size: { type: 'enum', values: ['1024x1024', '1536x1024'], default: '1024x1024' },
    n,
    background: { type: 'enum', values: ['auto', 'transparent'], default: 'auto' },
  },
  // The price shows how it was made up: hundreds count the images sent, and the rest is `n` times
  // 1 for the small size or 2 for anything else. A model without `size` therefore pays the 2.
  estimate: ({ params, images }) =>
    Number(params.n) * (params.size === '1024x1024' ? 1 : 2) + images.length * 100,
  call: async () => ({ images: [], costUsd: 0 }),
}

/** Supports neither masks nor transparency. */
const simple: ModelAdapter = {
  ...native,
  id: 'test/simple',
  masks: undefined,
  transparent: undefined,
  params: { aspect_ratio: { type: 'enum', values: ['1:1', '3:2'], default: '1:1' }, n },
}

/**
 * Runs one node of the kind with pictures on its ports. `answer` plays the model, and the result
 * comes back with the recorded requests and the decoded pictures, so a test can check both what
 * was sent and what was made.
 */
const run = async (
  kind: Kind,
  model: ModelAdapter,
  params: FlowNode['params'],
  ports: Record<string, Raster[]>,
  answer: (call: number) => Raster[],
  signal = new AbortController().signal,
) => {
  const requests: ModelRequest[] = []
  const { context, value } = testRun(
    { kind, params, model: model.id },
    {
      model,
      signal,
      call: async (_, request) => {
        // The request is recorded before `answer` runs, so the first call has number 1, and a call
        // that throws is recorded too.
        requests.push(request)
        // A call costs 0.5 however many pictures it returns, so `costUsd` tells how many calls
        // succeeded.
        return { images: answer(requests.length).map(png), costUsd: 0.5 }
      },
    },
  )
  for (const [port, pictures] of Object.entries(ports)) {
    context.inputs[port] = pictures.map((picture) => value(png(picture)))
  }
  const result = await EDIT_KINDS[kind].run(context)
  return { ...result, requests, pictures: await Promise.all((result.values as MediaValue[]).map(readRaster)) }
}

/**
 * A pixel takes four bytes, so in a picture 300 wide the pixel (150, 100) starts at (100 * 300 +
 * 150) * 4 = 120600.
 */
const pixelAt = ({ width, data }: Raster, x: number, y: number) => [
  ...data.subarray((y * width + x) * 4).slice(0, 4),
]

/** Whether two pictures have equal pixels wherever `counts` returns true. */
const sameWhere = (one: Raster, other: Raster, counts: (x: number, y: number) => boolean): boolean => {
  for (let y = 0; y < one.height; y++) {
    for (let x = 0; x < one.width; x++) {
      // The pixels are joined to strings because two arrays are never equal by `!==`, even with
      // the same numbers.
      if (counts(x, y) && pixelAt(one, x, y).join() !== pixelAt(other, x, y).join()) return false
    }
  }
  return true
}

const RED = [255, 0, 0, 255]
/**
 * Its size differs from that of the pictures being edited, so an answer has to be fitted to the
 * original before the two can be combined.
 */
const red = plain(128, 128, '#f00')

describe('inpaint', () => {
  const photo = testPicture(300, 200)
  // The mask has half the photo's size. Its rectangle covers x 60–90 and y 30–70, which is x
  // 120–180 and y 60–140 on the photo. `outside` begins 10 pixels beyond that, one more than the 9
  // that the blur can reach.
  const mask = planeToRaster(drawShapes(150, 100, [{ type: 'rect', x: 0.4, y: 0.3, w: 0.2, h: 0.4 }]))
  const ports = { image: [photo], mask: [mask] }
  /** Three blur passes of 3 pixels each widen the mask's edge. */
  const outside = (x: number, y: number) => x < 110 || x >= 190 || y < 50 || y >= 150

  test('changes only what the mask selects', async () => {
    // `result` keeps what is left without the pictures and requests, mainly the cost and the
    // message that 1 of 2 pictures was made, since the model answers `n: 2` with a single one.
    const { pictures, requests, ...result } = await run(
      'inpaint',
      native,
      { prompt: '빨갛게', feather: 5, n: 2 },
      ports,
      () => [red],
    )
    const [made] = pictures
    if (!made) throw new Error('no picture')
    expect([made.width, made.height, pixelAt(made, 150, 100)]).toEqual([300, 200, RED])
    expect(sameWhere(made, photo, outside)).toBe(true)
    expect(result).toMatchObject({ costUsd: 0.5, partial: '2장 중 1장만 만들었어요' })

    // The empty default lets a run without any request fail in the expectations below instead of
    // in the destructuring.
    const [{ prompt, images, params, mask: hole } = {} as ModelRequest] = requests
    // 300 × 200 is 3:2, so the wide size is chosen. `background` gets its default, and `feather`
    // is missing because it belongs to the node, not the model.
    expect([prompt, images.length, params]).toEqual([
      '빨갛게',
      1,
      { size: '1536x1024', n: 2, background: 'auto' },
    ])
    if (!hole) throw new Error('no mask')
    // The mask for the model is the photo itself with a hole: alpha is 0 where it should paint,
    // and the photo's pixels stay elsewhere.
    expect([pixelAt(decode(hole), 150, 100)[3], pixelAt(decode(hole), 10, 10)]).toEqual([
      0,
      pixelAt(photo, 10, 10),
    ])
  })

  test('shows the mask as a second picture to a model that takes none', async () => {
    // The model returns two pictures although `n` is 1, and both are kept.
    const { pictures, requests } = await run('inpaint', simple, { prompt: 'red' }, ports, () => [red, red])
    expect(pictures).toHaveLength(2)
    const [{ prompt, images, params, mask: none } = {} as ModelRequest] = requests
    expect(prompt).toMatch(
      /^red\n\nThe second image is a mask for the first: change only the area that is white/,
    )
    expect([params, none]).toEqual([{ aspect_ratio: '3:2', n: 1 }, undefined])
    const shown = images.map(decode)
    expect(shown.map((one) => pixelAt(one, 150, 100))).toEqual([
      pixelAt(photo, 150, 100),
      [255, 255, 255, 255],
    ])
    expect(shown[1] && pixelAt(shown[1], 10, 10)).toEqual([0, 0, 0, 255])
  })

  test('sends a large picture smaller and gives it back whole', async () => {
    const large = plain(4096, 8, '#123456')
    const { pictures, requests } = await run(
      'inpaint',
      native,
      { prompt: 'x' },
      { image: [large], mask: [plain(4, 4, '#000')] },
      () => [red],
    )
    const [sent] = requests[0]?.images ?? []
    expect(sent && decode(sent)).toMatchObject({ width: 2048, height: 4 })
    // The black mask selects nothing, so the result has to equal the 4096 × 8 original although
    // the model saw it at half that size.
    expect(pictures).toEqual([large])
  })
})

test('outpaint paints around the picture and keeps it', async () => {
  const photo = testPicture(100, 80)
  const { pictures, requests } = await run('outpaint', simple, { left: 0.5 }, { image: [photo] }, () => [red])
  const [made] = pictures
  if (!made) throw new Error('no picture')
  // `left: 0.5` adds half of the 100 pixels, so the picture becomes 150 wide and x 10 lies in the
  // new part.
  expect([made.width, made.height, pixelAt(made, 10, 40)]).toEqual([150, 80, RED])
  const moved = { ...made, data: new Uint8Array(made.data) }
  // Copies the photo row by row to where it should lie in the result: 400 bytes a row, starting 50
  // pixels in. Where `made` equals `moved`, the photo is unchanged.
  for (let y = 0; y < 80; y++) moved.data.set(photo.data.subarray(y * 400, y * 400 + 400), (y * 150 + 50) * 4)
  // The model also repaints 2 pixels of the old picture at the seam, and their blurred edge.
  expect(sameWhere(made, moved, (x) => x >= 50 + 2 + 1 + 3)).toBe(true)
  expect(requests[0]?.prompt).toMatch(/^Extend the picture outward naturally/)
  const [sent] = requests[0]?.images ?? []
  expect(sent && pixelAt(decode(sent), 0, 7)).toEqual(pixelAt(photo, 0, 7))
})

describe('remove_bg', () => {
  // The three shapes differ, so a result with the size of another input would be noticed.
  const image = [plain(30, 20, '#808080'), plain(20, 20, '#808080'), plain(10, 20, '#808080')]

  test('asks for transparency, or for a green screen that it takes out', async () => {
    const clear = await run('remove_bg', native, { prompt: ' 그림자는 두기 ' }, { image }, () => [
      plain(60, 40, '#ff000080'),
    ])
    expect(clear.pictures.map(({ width, height }) => [width, height])).toEqual([
      [30, 20],
      [20, 20],
      [10, 20],
    ])
    expect(clear.requests[0]?.prompt).toMatch(
      /leave nothing else\. Transparent background\.\n\n그림자는 두기$/,
    )
    expect(clear.requests[0]?.params).toEqual({ size: '1536x1024', n: 1, background: 'transparent' })
    // Three inputs make three calls of 0.5 each.
    expect(clear.costUsd).toBe(1.5)

    const green = await run('remove_bg', simple, {}, { image }, () => [plain(60, 40, '#0f0')])
    expect(green.requests[0]?.prompt).toMatch(/chroma keying\.$/)
    // A wholly green answer leaves nothing: each pixel has to be zero in color and alpha.
    expect(green.pictures[0]).toEqual(plain(30, 20, '#0000'))
  })

  // Makes an answer that throws at the given call, counted from 1, and returns a red picture at
  // the others.
  const failing = (failure: number) => (call: number) => {
    if (call === failure) throw new Error('서버가 바빠요')
    return [red]
  }

  test('keeps what was made when a later call fails', async () => {
    const { values, ...result } = await run('remove_bg', simple, {}, { image }, failing(2))
    expect(values).toHaveLength(1)
    expect(result).toMatchObject({ costUsd: 0.5, partial: '3장 중 1장만 만들었어요', note: '서버가 바빠요' })
    // If the first call fails there is nothing to keep, so the error itself comes out instead of a
    // partial result.
    await expect(run('remove_bg', simple, {}, { image }, failing(1))).rejects.toThrow('서버가 바빠요')
  })
})

// A stopped inpaint has already made its one picture, so nothing is reported as missing; remove_bg
// has made one of three.
test.each([
  ['inpaint', 1, undefined],
  ['remove_bg', 3, '3장 중 1장만 만들었어요'],
] as const)('%s keeps the picture that is paid for when the run is stopped', async (kind, given, partial) => {
  const stopping = new AbortController()
  const ports = { image: Array<Raster>(given).fill(red), mask: [plain(4, 4, '#fff')] }
  const answer = () => {
    // The run is stopped while the model is answering, so the picture arrives with its cost after
    // the signal is aborted.
    stopping.abort()
    return [red]
  }
  const made = await run(kind, native, { prompt: 'x' }, ports, answer, stopping.signal)
  // One request means that no further call followed the stop, and the missing note means that a
  // stop is not reported as a failure.
  expect([made.pictures.length, made.requests.length, made.costUsd, made.partial, made.note]).toEqual([
    ...[1, 1, 0.5],
    ...[partial, undefined],
  ])
})

test('the price is that of the dearest size while the picture chooses it', () => {
  const price = (kind: Kind, model: ModelAdapter, params: FlowNode['params'], images: number) =>
    EDIT_KINDS[kind].estimate?.({ id: 'n', kind, where: 'cloud', params }, model, images)
  // With `n: 3` and no size, the larger size counts: 3 * 2 + 100 = 106. A chosen small size gives
  // 1 + 100, with one image assumed although none was given. The simple model also gets the mask
  // as a picture: 2 + 200. For remove_bg each of three pictures is a call of its own: 3 * (2 +
  // 100) = 306. The unknown size "huge" gives 0.
  expect([
    price('inpaint', native, { n: 3 }, 1),
    price('inpaint', native, { size: '1024x1024' }, 0),
    price('inpaint', simple, {}, 1),
    price('outpaint', simple, { aspect: '1:1' }, 1),
    price('remove_bg', native, {}, 3),
    price('remove_bg', native, { size: 'huge' }, 3),
  ]).toEqual([106, 101, 202, 202, 306, 0])
})
