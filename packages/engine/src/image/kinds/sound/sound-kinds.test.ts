/*
 * Checks the sound nodes with the real model list and a fake `audio` call that records its
 * requests. Faults and prices are read straight from `check` and `estimate`. The last test goes
 * through `run` to see how the texts are joined, measured and sent.
 */
import type { FlowNode } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { testRun } from '../../../../testing/image-run-context'
import { textValue } from '../../flow/flow-value'
import type { SoundRequest } from '../../flow/model-adapter'
import { AUDIO_MODELS } from '../../models/audio-models'
import { SOUND_NODE_KINDS } from './sound-kinds'

const SPEECH = 'google/gemini-3.8-flash-tts'

const nodeOf = (kind: keyof typeof SOUND_NODE_KINDS, model: string, params = {}): FlowNode => ({
  ...{ id: 'n', kind, model, params },
  where: 'cloud',
})

test.each([
  ['music', SPEECH, {}, `${SPEECH} cannot do music (it does: text_to_speech)`],
  ['music', 'openai/gpt-image-2', {}, 'model is required (a sound model, image_models output "audio")'],
  ['text_to_speech', SPEECH, { prompt: 'x'.repeat(5000), voice: 'Puck' }, null],
  ['text_to_speech', SPEECH, { prompt: 'x'.repeat(5001) }, 'prompt is too long (≤ 5000 characters)'],
  ['text_to_speech', SPEECH, { speed: 2 }, 'unknown param "speed" (allowed: voice)'],
] as const)('%s with %s and %o: %j', (kind, model, params, fault) => {
  expect(SOUND_NODE_KINDS[kind].check(nodeOf(kind, model, params), AUDIO_MODELS)).toBe(fault)
})

test('a text that is still to be made is priced at its longest', () => {
  // The node names SPEECH but the model is taken by position, so this rests on the speech model
  // standing first in the list.
  const [speech] = AUDIO_MODELS
  const node = nodeOf('text_to_speech', SPEECH, { prompt: 'x'.repeat(298) })
  const priceWith = (...given: [{ prompt: ReturnType<typeof textValue>[] }?]) =>
    speech && SOUND_NODE_KINDS.text_to_speech.estimate?.(node, speech, 0, ...given)
  // Without inputs the price is for 5000 letters, although the node's own prompt has 298. An empty
  // list of connected texts means that everything is known, so only the 298 are priced.
  expect([priceWith(), priceWith({ prompt: [] })]).toEqual([0.5675, expect.closeTo(0.0338, 4)])
})

test('the model gets all texts, and none that is empty or too long together', async () => {
  const say = async (params: object, ...texts: string[]) => {
    const asked: SoundRequest[] = []
    const { context, value } = testRun(nodeOf('text_to_speech', SPEECH, params), {
      model: AUDIO_MODELS[0],
      inputs: { prompt: texts.map(textValue) },
      audio: async (_, request) => {
        asked.push(request)
        return { values: [value({ mediaType: 'audio/wav', data: new Uint8Array(1) })], costUsd: 0.25 }
      },
    })
    const { values, costUsd } = await SOUND_NODE_KINDS.text_to_speech.run(context)
    return { asked, types: values.map(({ type }) => type), costUsd }
  }
  // Connected texts come before the node's own prompt, blank ones are dropped, and a blank line
  // separates the rest. The voice is filled in by default.
  expect(await say({ prompt: '둘' }, '하나', ' ')).toEqual({
    asked: [{ mode: 'speech', prompt: '하나\n\n둘', params: { voice: 'Kore' } }],
    types: ['audio'],
    costUsd: 0.25,
  })
  await expect(say({}, ' ')).rejects.toThrow('프롬프트가 비어 있어요')
  // Neither text is too long alone; joined they have 2500 + 2 + 2500 = 5002 letters.
  await expect(say({}, 'x'.repeat(2500), 'x'.repeat(2500))).rejects.toThrow('글이 너무 길어요 (5000자까지)')
})
