/*
 * Tests the checks and runs of the tone and enlarging kinds, then two sets of helpers for picture
 * editing: the pairing of picture lists, and the choice and shaping of an editing model. The check
 * table needs only a node, while the run tests send small generated pictures through `run` and
 * read the stored results back as rasters.
 */
import { describe, expect, test } from 'vitest'
import { testRun } from '../../../../testing/image-run-context'
import { testPicture } from '../../../../testing/pictures'
import type { MediaValue } from '../../flow/flow-value'
import type { ModelAdapter } from '../../flow/model-adapter'
import { png, readRaster } from '../../media/raster-files'
import { lanczosResize } from '../../pixels/lanczos-resize'
import type { Raster } from '../../pixels/raster'
import { ADJUST_KINDS } from './adjust'
import { editModel, shapeParams } from './edit-model'
import { broadcast, pictureForResult } from './pairing'

type Kind = keyof typeof ADJUST_KINDS

const node = (kind: Kind, params: Record<string, unknown>) => ({ id: 'a', kind, params, where: 'local' })

// `toBe` compares the whole message, so new wording in a check fails here. The rows also pin the
// order of the checks: factor 5 with width 100 reports the range of `factor`, not the conflict
// between the two.
test.each<[Kind, Record<string, unknown>, string | null]>([
  ['adjust', {}, null],
  ['adjust', { brightness: -1, gamma: 5 }, null],
  ['adjust', { hue: 1 }, 'unknown param "hue" (allowed: brightness, contrast, saturation, gamma)'],
  ['adjust', { saturation: 1.1 }, 'saturation must be a number -1–1'],
  ['adjust', { gamma: '2' }, 'gamma must be a number 0.2–5'],
  ['upscale', { width: 8192, sharpen: 1 }, null],
  ['upscale', { factor: 5, width: 100 }, 'factor must be a number 1–4'],
  ['upscale', { factor: 2, width: 100 }, 'give factor or width, not both'],
  ['upscale', { width: 0.5 }, 'width must be an integer 1–8192'],
  ['upscale', { sharpen: -1 }, 'sharpen must be a number 0–1'],
])('%s %j', (kind, params, fault) => {
  // The list of models is empty because neither check reads it.
  expect(ADJUST_KINDS[kind].check(node(kind, params), [])).toBe(fault)
})

const run = async (kind: Kind, params: Record<string, unknown>, ...pictures: Raster[]): Promise<Raster[]> => {
  const { context, value } = testRun(node(kind, params))
  // PNG is lossless, so the results can be compared with their sources pixel by pixel.
  context.inputs = { image: pictures.map((picture) => value(png(picture))) }
  const { values } = await ADJUST_KINDS[kind].run(context)
  return Promise.all((values as MediaValue[]).map(readRaster))
}

describe('each picture makes one', () => {
  const [small, wide] = [testPicture(40, 30, false), testPicture(60, 20)]

  test('adjusted', async () => {
    // Without parameters the tone stays neutral, and the results keep the order of the inputs.
    expect(await run('adjust', {}, small, wide)).toEqual([small, wide])
    const [grey] = await run('adjust', { saturation: -1 }, small)
    expect(grey?.data[0]).toBe(grey?.data[1])
  })

  test('upscaled', async () => {
    // The default factor is 2, so 40×30 becomes 80×60 and 60×20 becomes 120×40.
    expect(await run('upscale', {}, small, wide)).toEqual([
      lanczosResize(small, 80, 60),
      lanczosResize(wide, 120, 40),
    ])
    // The height follows the width and is rounded: 30 × 10 / 40 = 7.5 gives 8, and 20 × 10 / 60 ≈
    // 3.3 gives 3.
    expect(await run('upscale', { width: 10 }, small, wide)).toMatchObject([
      { width: 10, height: 8 },
      { width: 10, height: 3 },
    ])
  })

  test('a result that is too large is refused', async () => {
    // A width of 8192 is within the range that `check` allows, so it is the run that has to refuse
    // the size of the whole result.
    await expect(run('upscale', { width: 8192 }, testPicture(9, 9))).rejects.toThrow(
      '만들 이미지가 너무 커요 (8192×8192)',
    )
  })
})

test('several pictures go together when their numbers agree', () => {
  // Counts of 0 and 1 fit any other count, while 2 and 3 clash and give null.
  expect([[0, 3, 1], [2, 3], [0, 0], [1, 0], [2, 2], []].map(broadcast)).toEqual([3, null, 0, 1, 2, 0])
  // A single picture serves every index. A longer list is read by index and gives undefined past
  // its end.
  expect([
    pictureForResult(['a'], 2),
    pictureForResult(['a', 'b'], 1),
    pictureForResult(['a', 'b'], 2),
  ]).toEqual(['a', 'b', undefined])
})

describe('a model that edits', () => {
  const sizes = ['1024x1024', '1536x1024', '1024x1536']
  const model = {
    id: 'test/edit',
    edits: true,
    params: {
      size: { type: 'enum', values: sizes, default: '1024x1024' },
      aspect_ratio: { type: 'enum', values: ['auto', '1:1'], default: 'auto' },
    },
  } as unknown as ModelAdapter

  test('is the one that the node names', () => {
    const choose = (id?: string) =>
      editModel({ ...node('adjust', {}), model: id }, [model, { ...model, id: 'test/draw', edits: false }])
    expect(choose('test/edit')).toBe(model)
    expect(choose('test/draw')).toBe(
      'test/draw cannot edit images — pick one with edits (openai/*, google/*)',
    )
    expect(choose()).toContain('model is required (an image-editing model from image_models')
  })

  test('answers in the shape of the picture, unless the node says otherwise', () => {
    const given = { size: '1024x1024', aspect_ratio: 'auto' }
    const fitted = (raw: object, width: number, height: number) =>
      shapeParams(model, given, raw as Record<string, unknown>, width, height)
    // 1600 / 900 ≈ 1.78 is closest to 1536 / 1024 = 1.5. `aspect_ratio` keeps its value because
    // "auto" is no ratio, which rules out fitting for that whole list.
    expect(fitted({}, 1600, 900)).toEqual({ size: '1536x1024', aspect_ratio: 'auto' })
    expect(fitted({}, 900, 1600)).toEqual({ size: '1024x1536', aspect_ratio: 'auto' })
    // The presence of the key decides, not its value: an empty `size` also stops the fitting.
    expect(fitted({ size: '' }, 1600, 900)).toEqual(given)
  })
})
