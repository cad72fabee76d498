/*
 * Runs the basic node kinds against temporary folders and a fake model. A table first checks which
 * parameters are accepted and which fault text comes back. The later groups call `run` directly,
 * with a context from `testRun` and prepared inputs, and compare the returned values, the written
 * files or the error message. Pictures that are merely passed along are short byte headers, while
 * resizing and cropping get real encoded pictures.
 */
import { mkdirSync, readdirSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { FlowNode } from '@pelmoria/contract'
import { describe, expect, it } from 'vitest'
import { testRun } from '../../../../testing/image-run-context'
import { testPicture } from '../../../../testing/pictures'
import { tempFolder } from '../../../../testing/temp-db'
import { type MediaValue, textValue } from '../../flow/flow-value'
import type { MediaBytes } from '../../flow/media-bytes'
import type { ModelAdapter, ModelRequest } from '../../flow/model-adapter'
import { png, readRaster } from '../../media/raster-files'
import { BASE_KINDS } from './base-kinds'

/**
 * Latin-1 turns each character into one byte, so `\x89` stays the single byte that a PNG signature
 * starts with. UTF-8 would write two bytes there.
 */
const media = (mediaType: string, head: string): MediaBytes => ({
  mediaType,
  data: Buffer.from(head, 'latin1'),
})
/**
 * The eight signature bytes are enough to be recognised as PNG, but there is no picture behind
 * them to decode.
 */
const blank = media('image/png', '\x89PNG\r\n\x1a\n')
const jpeg = media('image/jpeg', '\xff\xd8\xff')
/**
 * `WEBP` has to start at byte 8, and the four dots fill the place of the RIFF size.
 */
const webp = media('image/webp', 'RIFF....WEBP')

const model: ModelAdapter = {
  id: 'test/paint',
  provider: 'test',
  label: 'Paint',
  edits: true,
  maxInputImages: 2,
  params: { n: { type: 'int', min: 1, max: 4, default: 1 } },
  // Puts both inputs into one number: `n` gives the whole part and the pictures the tenths, so `n:
  // 2` with two pictures makes 2.2.
  estimate: ({ params, images }) => Number(params.n) + images.length / 10,
  call: async () => ({ images: [], costUsd: 0 }),
}

const NAME = 'params.name (plain letters, digits, - _) is required'
const DOC = 'params.doc must be a plain document name (letters, digits, - _ and spaces; .md optional)'
const RECTANGLE = 'give aspect ("1:1") or x, y, width, height in pixels'
const ASPECT = 'aspect must look like "16:9"'

// Rows hold the kind, its parameters and the expected fault, where null means accepted. Some pairs
// sit on both sides of a limit, such as a text of 32,000 characters and one of 32,001. A given
// `aspect` decides a crop alone, which is why the unusable `x` beside `16:9` passes.
it.each<[keyof typeof BASE_KINDS, FlowNode['params'], string | null]>([
  ['input', { path: '  ' }, "params.path (a file in this conversation's folder) is required"],
  ['input', { path: 'a.png', size: 1 }, 'unknown param "size" (allowed: path)'],
  ['prompt', { text: ' ' }, 'params.text is required'],
  ['prompt', { text: 'x'.repeat(32_000) }, null],
  ['prompt', { text: 'x'.repeat(32_001) }, 'text is too long'],
  ['generate', { prompt: 'x', n: 4 }, null],
  ['generate', { prompt: 'x', seed: 4 }, 'unknown param "seed" (allowed: n)'],
  ['resize', { mode: 'fit' }, 'width and/or height (1–8192) is required'],
  ['resize', { width: null, height: 100 }, 'width must be an integer 1–8192'],
  ['resize', { width: 8192, height: 8193 }, 'height must be an integer 1–8192'],
  ['resize', { width: 1, mode: 'cover' }, 'mode must be fit, fill or stretch'],
  ['crop', { aspect: '16:9', x: 'unused' }, null],
  ['crop', { aspect: '100:10' }, null],
  ['crop', { aspect: '00:9' }, ASPECT],
  ['crop', { aspect: '16:000' }, ASPECT],
  ['crop', { aspect: '1000:1' }, ASPECT],
  ['crop', { aspect: null }, ASPECT],
  ['crop', { x: 0, y: 0, width: 1, height: 16_384 }, null],
  ['crop', { x: 0, y: 0, width: 0, height: 1 }, RECTANGLE],
  ['crop', { x: 0, y: 0, width: 1 }, RECTANGLE],
  ['output', { name: ' 표지 1 ', doc: 'notes.MD' }, null],
  ['output', { name: 'LPT1' }, NAME],
  ['output', { name: 'x'.repeat(61) }, NAME],
  ['output', { name: 'a/b' }, NAME],
  ['output', { name: 'a', doc: '../notes.md' }, DOC],
])('%s checks %j', (kind, params, fault) => {
  // Every node names the fake model, because the `generate` check looks it up by id and would
  // otherwise answer that a model is required.
  const node: FlowNode = { id: 'n', kind, where: 'local', model: model.id, params }
  expect(BASE_KINDS[kind].check(node, [model])).toBe(fault)
})

describe('input', () => {
  const read = (cwd: string, file: string) => {
    const { context } = testRun({ kind: 'input', params: { path: file } }, { cwd })
    return BASE_KINDS.input.run(context)
  }

  it("gives the person's own picture", async () => {
    const cwd = tempFolder()
    const file = path.join(cwd, 'a.png')
    writeFileSync(file, blank.data)
    // Grows the file with zero bytes to exactly the limit, which is still accepted. The PNG
    // signature at its start stays.
    truncateSync(file, 25 * 1024 * 1024)
    const { values } = await read(cwd, 'a.png')
    expect(values).toMatchObject([{ type: 'image', path: file, mediaType: 'image/png' }])
    expect(await read(cwd, file)).toEqual({ values, costUsd: 0 })
  })

  it('reads nothing else', async () => {
    const cwd = tempFolder()
    const at = (name: string) => path.join(cwd, name)
    mkdirSync(at('folder'))
    writeFileSync(at('big.png'), blank.data)
    truncateSync(at('big.png'), 25 * 1024 * 1024 + 1)
    writeFileSync(at('a.gif'), 'GIF89a')
    writeFileSync(at('a.mp3'), 'ID3')
    // The link leads to an empty folder, so `link/a.png` does not exist either. The expected
    // message shows that links are refused before existence is tested.
    symlinkSync(tempFolder(), at('link'))
    const faults = [
      ['../x.png', '입력 이미지는 이 대화의 폴더 안에 있어야 해요'],
      ['.', '입력 이미지는 이 대화의 폴더 안에 있어야 해요'],
      ['link/a.png', '입력 이미지 경로에 링크가 있어서 읽지 않았어요'],
      ['gone.png', '입력 이미지를 찾지 못했어요'],
      ['folder', '입력 이미지가 파일이 아니에요'],
      ['big.png', '입력 이미지가 너무 커요 (25MB까지)'],
      ['a.gif', '입력 파일이 PNG·JPEG·WebP 이미지가 아니에요'],
      ['a.mp3', '입력 파일이 PNG·JPEG·WebP 이미지가 아니에요'],
    ] as const
    // `toThrow` with a string accepts a message that contains it, so the missing-file text can be
    // shortened here.
    for (const [file, fault] of faults) await expect(read(cwd, file)).rejects.toThrow(fault)
  })
})

// Both sources are twice as wide as high. Width 2 shrinks 4×2 and 8×4 alike to height 1, while a
// 1:1 crop keeps the full heights 2 and 4.
it.each([
  ['resize', { width: 2 }, 1],
  ['crop', { aspect: '1:1' }, 2],
] as const)('%s changes each picture', async (kind, params, height) => {
  const run = testRun({ kind, params })
  const image = [testPicture(4, 2), testPicture(8, 4)].map((picture) => run.value(png(picture)))
  const { values } = await BASE_KINDS[kind].run({ ...run.context, inputs: { image } })
  const made = await Promise.all(values.map((value) => readRaster(value as MediaValue)))
  expect(made.map((picture) => picture.height)).toEqual([height, kind === 'crop' ? 4 : height])
})

describe('generate', () => {
  /** Runs a node with two prompts and this many pictures. The model returns one picture for each request. */
  const generate = async (params: FlowNode['params'], pictures: number) => {
    const asked: ModelRequest[] = []
    const run = testRun(
      { kind: 'generate', params },
      {
        model,
        call: async (_, request) => {
          asked.push(request)
          return { images: [blank], costUsd: 0.5 }
        },
      },
    )
    const image = Array.from({ length: pictures }, () => run.value(jpeg))
    // The blank second prompt must leave no trace: `a` and the node's own `c` are joined with one
    // empty line between them.
    const inputs = { prompt: [textValue('a'), textValue(' ')], image }
    return { result: await BASE_KINDS.generate.run({ ...run.context, inputs }), asked }
  }

  it('sends the joined prompts and the pictures, and says when fewer came back', async () => {
    const { result, asked } = await generate({ prompt: 'c', n: 3 }, 2)
    expect(asked).toEqual([{ prompt: 'a\n\nc', images: [jpeg, jpeg], params: { n: 3 } }])
    expect(result).toMatchObject({
      values: [{ type: 'image' }],
      costUsd: 0.5,
      partial: '3장 중 1장만 만들었어요',
    })
    // Without `n` one picture is wanted and one arrives, so `partial` is missing.
    expect((await generate({}, 0)).result.partial).toBeUndefined()
  })

  it('refuses more pictures than the model takes', async () => {
    await expect(generate({}, 3)).rejects.toThrow('test/paint은(는) 입력 이미지를 2장까지 받아요')
  })

  it('prices the checked parameters', () => {
    const price = (params: FlowNode['params']) =>
      BASE_KINDS.generate.estimate?.({ id: 'n', kind: 'generate', where: 'cloud', params }, model, 2)
    // `seed` is not a parameter of the model, so the price is 0 and no error is thrown.
    expect([price({ prompt: 'x', n: 2 }), price({ seed: 1 })]).toEqual([2.2, 0])
  })
})

describe('output', () => {
  // Returns the run as a promise that has not been awaited, so a test can also expect it to fail.
  // `files` is a function because the folder must be listed after the run has ended.
  const save = async (pictures: MediaBytes[], params: FlowNode['params'], documents = true) => {
    const run = testRun({ kind: 'output', params: { name: ' cover ', ...params } })
    const written: unknown[] = []
    const doc = documents ? { doc: async (...call: unknown[]) => void written.push(call) } : {}
    const inputs = { image: pictures.map(run.value) }
    const result = BASE_KINDS.output.run({ ...run.context, ...doc, inputs })
    const files = () => readdirSync(path.join(run.context.cwd, 'outputs'))
    return { result, files, written }
  }

  it('saves copies under the chosen name, and puts them into a document', async () => {
    const one = await save([webp], {})
    // One picture gets the trimmed name as it is; several get `-1`, `-2` in input order.
    expect([(await one.result).costUsd, one.files(), one.written]).toEqual([0, ['cover.webp'], []])
    const two = await save([blank, jpeg], { doc: 'notes.MD' })
    const { values } = await two.result
    expect([two.files(), two.written]).toEqual([['cover-1.png', 'cover-2.jpg'], [['notes.md', values]]])
  })

  it('keeps the pictures when the run cannot write documents', async () => {
    const { result, files } = await save([blank], { doc: 'notes' }, false)
    await expect(result).rejects.toThrow('이 실행에서는 문서에 넣을 수 없어요')
    expect(files()).toEqual(['cover.png'])
  })
})
