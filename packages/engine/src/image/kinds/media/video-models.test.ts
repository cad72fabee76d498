/*
 * Runs the video model nodes against the real model list but with a fake `video` call, so modes,
 * limits and prices come from that list while nothing is generated. The first tests call `check`
 * and the prompt port's `required` directly. The later ones go through `film`, which executes a
 * node and hands back both the recorded requests and the result. Only the edit test needs ffmpeg,
 * because it measures an actual clip file.
 */
import { truncateSync } from 'node:fs'
import path from 'node:path'
import type { FlowNode } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { writeClip } from '../../../../testing/clips'
import { testRun } from '../../../../testing/image-run-context'
import { tempFolder } from '../../../../testing/temp-db'
import { testWith } from '../../../../testing/test-with'
import { textValue } from '../../flow/flow-value'
import type { VideoRequest } from '../../flow/model-adapter'
import { mediaValue } from '../../media/media-value'
import { modelById } from '../../models/model-list'
import { VIDEO_MODELS } from '../../models/video-models'
import { VIDEO_MODEL_NODE_KINDS } from './video-models'

type Kind = keyof typeof VIDEO_MODEL_NODE_KINDS

const KLING = 'kling/kling-v3'
const EDIT = 'fal/kling-o3-edit'

const nodeOf = (kind: Kind, model: string, params: object = {}): FlowNode => ({
  ...{ id: 'n', kind, model, where: 'cloud' },
  params: { ...params },
})

// The last column is the first fault that `check` finds, or null for a valid node. The prompt of
// 32,001 letters is one over the limit. The image model gets the same message as a missing one,
// since no video modes are found for its id.
test.each<[Kind, string, object, string | null]>([
  ['text_to_video', KLING, { prompt: 'rain', mode: 'pro' }, null],
  ['foley', KLING, {}, `${KLING} cannot do foley (it does: text_to_video, image_to_video)`],
  ['text_to_video', 'openai/gpt-image-2', {}, 'model is required (a video model, image_models)'],
  ['text_to_video', KLING, { prompt: 'x'.repeat(32_001) }, 'prompt is too long'],
  ['text_to_video', KLING, { mode: 'fast' }, 'param "mode" must be one of std, pro'],
])('%s with %s and %o: %j', (kind, model, params, fault) => {
  expect(VIDEO_MODEL_NODE_KINDS[kind].check(nodeOf(kind, model, params), VIDEO_MODELS)).toBe(fault)
})

test('only making a film from nothing but words needs words', () => {
  const needs = (kind: Kind, params = {}) =>
    VIDEO_MODEL_NODE_KINDS[kind].inputs.prompt?.required(nodeOf(kind, KLING, params))
  const kinds = ['text_to_video', 'image_to_video', 'video_edit', 'video_extend', 'foley'] as const
  // `required` looks at the kind and the prompt parameter, not at the model, so KLING serves here
  // even for kinds it cannot do.
  expect(kinds.map((kind) => needs(kind))).toEqual([true, true, true, false, false])
  expect(needs('text_to_video', { prompt: 'rain' })).toBe(false)
})

/** Runs a node with a model that records its requests. */
const film = async (kind: Kind, model: string, inputs: Parameters<typeof testRun>[1] = {}, params = {}) => {
  const asked: VideoRequest[] = []
  const { context, value } = testRun(nodeOf(kind, model, params), {
    model: modelById(model, VIDEO_MODELS),
    video: async (_, request) => {
      asked.push(request)
      return { values: [value({ mediaType: 'video/mp4', data: new Uint8Array(1) })], costUsd: 0.5 }
    },
    ...inputs,
  })
  const { values, costUsd } = await VIDEO_MODEL_NODE_KINDS[kind].run(context)
  return { asked, made: [values.map(({ type }) => type), costUsd] }
}

testWith('ffmpeg')('an edited clip is sent with its length, by which it is priced', async () => {
  const clip = writeClip(path.join(tempFolder(), 'a.mp4'), ['red', 'lime', 'blue', 'red'])
  const value = await mediaValue(clip)
  const inputs = { video: value ? [value] : [], prompt: [textValue('비')] }
  const { asked, made } = await film('video_edit', EDIT, { inputs })
  expect(made).toEqual([['video'], 0.5])
  // Four colours make a clip of four seconds, and that length is read from the file, not from a
  // parameter.
  expect(asked).toMatchObject([{ mode: 'edit', prompt: '비', images: [], inputSeconds: 4 }])
  expect(asked[0]?.video).toMatchObject({ mediaType: 'video/mp4' })

  const model = modelById(EDIT, VIDEO_MODELS)
  const price = (known?: typeof inputs) =>
    model && VIDEO_MODEL_NODE_KINDS.video_edit.estimate?.(nodeOf('video_edit', EDIT), model, 0, known)
  // With the clip known, 4 seconds cost 0.672, or 0.168 a second. Without inputs no length is
  // passed on, and the estimate is 2.52, as much as 15 seconds at that rate.
  expect([await price(inputs), await price()]).toEqual([0.672, 2.52])

  // Stretches the file to one byte over the limit. The value in `inputs` still points at the same
  // path, and `run` asks for the size anew, so the clip is refused before it is loaded.
  truncateSync(clip, 40 * 1024 * 1024 + 1)
  await expect(film('video_edit', EDIT, { inputs })).rejects.toThrow('보낼 영상이 너무 커요 (40MB까지)')
  await expect(film('video_edit', EDIT, { inputs: { prompt: inputs.prompt } })).rejects.toThrow(
    '보낼 영상이 없어요',
  )
})

test('a model gets no more pictures than it takes, and a text where it needs one', async () => {
  const { value } = testRun({})
  const picture = value({ mediaType: 'image/png', data: new Uint8Array(1) })
  const pictures = (count: number) => ({ inputs: { image: Array.from({ length: count }, () => picture) } })
  const { asked } = await film('image_to_video', KLING, pictures(2), { prompt: 'rain' })
  expect(asked).toMatchObject([{ mode: 'image', images: [{ mediaType: 'image/png' }, {}] }])
  // This model takes two pictures, so the message speaks of a first and a last frame. The third
  // one makes the node fail before the model is called.
  await expect(film('image_to_video', KLING, pictures(3), { prompt: 'rain' })).rejects.toThrow(
    `${KLING}은(는) 이미지를 2장까지 받아요 (첫 장면·끝 장면)`,
  )
  await expect(film('image_to_video', KLING, pictures(1))).rejects.toThrow('프롬프트가 비어 있어요')
})
