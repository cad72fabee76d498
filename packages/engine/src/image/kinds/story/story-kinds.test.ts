/*
 * Follows cards and shots from their parameters to the finished prompt: first the faults that
 * `check` reports, then the wording, and last how `known` and `run` agree. The valid parameters in
 * `card` and `shot` are the base that the cases vary. No model takes part, so `check` gets an
 * empty model list.
 */
import type { FlowNode } from '@pelmoria/contract'
import { expect, it } from 'vitest'
import { testRun } from '../../../../testing/image-run-context'
import { textValue } from '../../flow/flow-value'
import { cameraText, cardText, shotText } from './prompt-texts'
import { STORY_NODE_KINDS } from './story-kinds'
import { lensWords } from './vocabulary'

const card = { role: 'character', name: '미나', description: '빨간 코트' }
const shot = { scene: 1, shot: 2, duration: 5, action: '걷는다' }

// Inherited names such as "toString" and "constructor" must not pass as vocabulary. A scene set to
// undefined counts as missing although the key exists, while an empty dialogue or camera is fine.
it.each<['card' | 'shot', FlowNode['params'], string | null]>([
  ['card', card, null],
  ['card', { role: 'style', description: 'noir' }, null],
  ['card', { ...card, refs: [] }, 'unknown param "refs" (allowed: role, name, description)'],
  ['card', { ...card, role: 'toString' }, 'params.role must be one of character, location, style'],
  ['card', { ...card, name: ' ' }, 'params.name must be a non-empty string'],
  ['card', { role: 'style' }, 'params.description is required'],
  ['shot', { ...shot, size: 'close_up', lens: 400, dialogue: '', camera: '' }, null],
  ['shot', { ...shot, scene: undefined }, 'params.scene is required'],
  ['shot', { ...shot, shot: 1000 }, 'params.shot must be an integer 1–999'],
  ['shot', { ...shot, duration: 60.5 }, 'params.duration must be an integer 1–60'],
  ['shot', { ...shot, action: 'x'.repeat(2001) }, 'params.action is too long (≤ 2000)'],
  ['shot', { ...shot, dialogue: 1 }, 'params.dialogue must be a string'],
  [
    'shot',
    { ...shot, angle: 'constructor' },
    'params.angle must be one of eye_level, low, high, overhead, dutch',
  ],
  ['shot', { ...shot, lens: 7 }, 'params.lens must be an integer 8–400'],
])('%s checks %j', (kind, params, fault) => {
  expect(STORY_NODE_KINDS[kind].check({ id: 'n', kind, where: 'local', params }, [])).toBe(fault)
})

// The pairs 23 and 24, 60 and 61, 105 and 106 pin the points where one description gives way to
// the next.
it.each([
  [23, 'ultra-wide, exaggerated perspective'],
  [24, 'wide angle'],
  [35, 'natural perspective'],
  [60, 'natural perspective'],
  [61, 'portrait telephoto, shallow depth of field'],
  [105, 'portrait telephoto, shallow depth of field'],
  [106, 'long telephoto, compressed background'],
])('a lens of %i mm is called "%s"', (mm, words) => {
  expect(lensWords(mm)).toBe(`${mm}mm lens (${words})`)
})

it('says what a shot shows', () => {
  // The style card's name "x" must not appear in the result, and the blanks around its description
  // are trimmed.
  const cards = [cardText({ role: 'style', name: 'x', description: ' noir ' }), cardText(card)]
  const params = {
    ...shot,
    dialogue: ' 안녕 ',
    move: 'dolly_in',
    size: 'medium',
    camera: ' slow ',
    lens: 50,
    light: 'neon',
  }
  expect(shotText(params, cards)).toBe(
    `One shot of a film, about 5 seconds.
Look: noir
Character — 미나: 빨간 코트
Camera: medium shot (waist up), 50mm lens (natural perspective), the camera slowly dollies in toward the subject, slow. Lighting: saturated neon light.
Action: 걷는다
Dialogue: "안녕"`,
  )
  expect(shotText(shot, [])).toBe('One shot of a film, about 5 seconds.\nAction: 걷는다')
  // A size that is not in the vocabulary is skipped without an error, and no camera sentence is
  // left behind.
  expect(cameraText({ size: 'toString', light: 'day' })).toBe('Lighting: bright natural daylight.')
})

it("knows a shot's text before the run once its cards' texts are known", async () => {
  const { context } = testRun(
    { kind: 'shot', params: shot },
    { inputs: { card: [textValue('A'), textValue('B')] } },
  )
  const { known, run } = STORY_NODE_KINDS.shot
  // No card texts are given here, so `known` must reject rather than return a text that lacks
  // them.
  await expect(known?.(context.node, context.cwd)).rejects.toThrow()
  const { values } = await run(context)
  expect(values).toEqual([textValue('One shot of a film, about 5 seconds.\nA\nB\nAction: 걷는다')])
  // Must equal the output of `run`, or a text foretold before the run would not match the one
  // delivered.
  expect(await known?.(context.node, context.cwd, context.inputs)).toEqual(values)
})
