/*
 * Checks stories in both directions: compiling one into a graph, and reading the graph back into a
 * story. Small made-up models, each with a different set of parameters, bring out one way of
 * asking for aspect, length or input images at a time. The helpers compile against these models
 * and list edges as short strings, so that order and ports can be compared directly. Tables at the
 * end try the aspect and length functions on their own.
 */
import type { FlowGraph, ParamSpec } from '@pelmoria/contract'
import { describe, expect, it } from 'vitest'
import type { ModelAdapter, VideoMode } from '../flow/model-adapter'
import { validateGraph } from '../graph-files/validate-graph'
import { KNOWN_MODELS } from '../models/model-list'
import { compileStory } from './compile-story'
import { aspectParams, durationParams } from './model-params'
import { shotOrder } from './shot-order'
import { storyOf } from './story-of'

const choice = (...values: string[]): ParamSpec => ({ type: 'enum', values, default: values[0] ?? '' })
const whole = (min: number, max: number): ParamSpec => ({ type: 'int', min, max, default: min })

/**
 * Without an output field the result counts as an image model. The extra fields are spread last,
 * so they can replace any default above them.
 */
const model = (
  id: string,
  params: Record<string, ParamSpec>,
  more: Partial<ModelAdapter> = {},
): ModelAdapter => ({
  id,
  provider: 'test',
  label: id,
  edits: true,
  maxInputImages: 16,
  params,
  estimate: () => 0,
  call: async () => ({ images: [], costUsd: 0 }),
  ...more,
})
/**
 * Adds both things that readStory looks for in a video model: the output "video" and a video part
 * with its modes.
 */
const film = (id: string, modes: VideoMode[], params: Record<string, ParamSpec>) =>
  model(id, params, {
    output: 'video',
    video: {
      modes,
      priceSource: '',
      estimate: () => 0,
      submit: async () => '',
      poll: async () => ({ state: 'running' }),
    },
  })

/**
 * Has no ratio parameter, so an aspect can reach it only through the size table.
 */
const SIZED = model('test/sized', {
  size: choice('1024x1024', '1536x1024', '1024x1536'),
  quality: choice('low'),
})
/**
 * With edits off it takes no input images, so card pictures must not be connected to its
 * keyframes.
 */
const BLIND = model('test/blind', { aspect_ratio: choice('1:1', '16:9') }, { edits: false })
/**
 * Its lengths are a choice of strings, and it lacks 1:1, which makes it the model for aspects that
 * clips cannot have.
 */
const STEPS = film('test/steps', ['text', 'image'], {
  aspect_ratio: choice('16:9', '9:16'),
  duration: choice('5', '10'),
})
/**
 * Works from images only, so a story without keyframes must refuse it. Its 17 to 161 frames are 1
 * to 10 s.
 */
const FRAMES = film('test/frames', ['image'], { ratio: choice('16:9', '1:1'), num_frames: whole(17, 161) })
/**
 * Offers no parameters, so neither an aspect nor a length can be asked of it.
 */
const FREE = film('test/free', ['text', 'image'], {})
const MODELS = [SIZED, BLIND, STEPS, FRAMES, FREE]

const keyframe = { model: SIZED.id }
const video = { model: STEPS.id }
/**
 * Has neither a shot number nor an id, so using it twice in a story also tests the automatic
 * numbering.
 */
const shot = { scene: 1, duration: 5, action: 'walks' }
const mina = {
  id: 'mina',
  role: 'character',
  name: 'Mina',
  description: 'red coat',
  refs: ['m1.png', 'm2.png'],
}
/**
 * Three pictures here and two of mina make five, one more than the four that a keyframe takes.
 */
const park = {
  id: 'park',
  role: 'location',
  name: 'Park',
  description: 'autumn',
  refs: ['p1.png', 'p2.png', 'p3.png'],
}

/**
 * A fault comes back from compileStory as a value. Throwing it here makes a test fail with the
 * real message instead of a missing graph.
 */
const compiled = (story: unknown): { graph: FlowGraph; notes: string[] } => {
  const result = compileStory(story, MODELS)
  if ('error' in result) throw new Error(result.error)
  return result
}
const node = ({ nodes }: FlowGraph, id: string) => nodes.find((one) => one.id === id)
/**
 * Gives each edge into the node as "from>port" in the order of the graph, because the order of
 * clips and pictures is part of what is tested.
 */
const into = ({ edges }: FlowGraph, id: string) =>
  edges.flatMap(({ from, to, port }) => (to === id ? [`${from}>${port}`] : []))

describe('compiling', () => {
  it('makes a film of clips from keyframes, in the order of the shots', () => {
    const shots = [
      { ...shot, characters: ['mina'], location: 'park' },
      shot,
      { ...shot, scene: 2, duration: 7 },
    ]
    // The title is 119 letters and an emoji of two UTF-16 units, 121 in all against a limit of
    // 120. The emoji must go as a whole, not be cut in half.
    const { graph, notes } = compiled({
      title: ` ${'x'.repeat(119)}🎬`,
      style: ' noir ',
      aspect: '9:16',
      keyframe: { ...keyframe, params: { quality: 'low', prompt: 'mine' } },
      video: { ...video, params: { duration: '10' } },
      output: ' my film ',
      cards: [mina, park],
      shots,
    })
    expect(graph.title).toBe('x'.repeat(119))
    // The look comes first, then each card with its pictures, then shot, keyframe and clip for
    // each shot, and the joining nodes last.
    expect(graph.nodes.map(({ id }) => id).join(' ')).toBe(
      'look c_mina r_mina_1 r_mina_2 c_park r_park_1 r_park_2 r_park_3 s_1-1 k_1-1 v_1-1 s_1-2 k_1-2 v_1-2 s_2-1 k_2-1 v_2-1 cut film',
    )
    // The location stands before the character although the shot names its characters first.
    expect(into(graph, 's_1-1')).toEqual(['look>card', 'c_park>card', 'c_mina>card'])
    // Pictures are taken in turns, the first of each card and then the second, so every card is
    // shown before the limit of four is reached. The third picture of the park is the one left
    // out.
    expect(into(graph, 'k_1-1')).toEqual([
      's_1-1>prompt',
      'r_park_1>image',
      'r_mina_1>image',
      'r_park_2>image',
      'r_mina_2>image',
    ])
    expect(into(graph, 'v_1-1')).toEqual(['s_1-1>prompt', 'k_1-1>image'])
    expect(into(graph, 'cut')).toEqual(['v_1-1>video', 'v_1-2>video', 'v_2-1>video'])
    expect(node(graph, 's_1-2')?.params).toEqual({ ...shot, shot: 2 })
    // The story's own prompt "mine" must lose to the generated one, while its quality is kept.
    expect(node(graph, 'k_1-1')).toMatchObject({
      where: 'cloud',
      params: { size: '1024x1536', quality: 'low', prompt: expect.stringMatching(/^Storyboard keyframe: /) },
    })
    // The shot's 5 s win over the duration of 10 in the model's parameters.
    expect(node(graph, 'v_1-1')).toMatchObject({
      kind: 'image_to_video',
      params: { aspect_ratio: '9:16', duration: '5' },
    })
    expect(node(graph, 'film')?.params).toEqual({ name: 'my film' })
    // 7 s is 2 away from 5 and 3 away from 10, so the last clip gets 5 s and a note. The other
    // shots ask for exactly 5 s and get none.
    expect(notes).toEqual([
      "shot 1-1: a keyframe takes 4 reference images, so 1 were left out (one of each card's first, then a second of each)",
      'shot 2-1: test/steps makes 5 s (asked 7 s)',
    ])
  })

  it('makes only keyframes for a storyboard, whose name still fits', () => {
    // The output is as long as a story allows, 50 characters, and the board's name adds a suffix
    // of 11. Validating the graph shows that the longer name is still accepted.
    const { graph, notes } = compiled({
      stage: 'storyboard',
      keyframe: { model: BLIND.id },
      output: '가'.repeat(50),
      cards: [mina],
      shots: [{ ...shot, characters: ['mina'] }],
    })
    expect(into(graph, 'board')).toEqual(['k_1-1>image'])
    expect(into(graph, 'k_1-1')).toEqual(['s_1-1>prompt'])
    expect(notes).toEqual([expect.stringMatching(/^test\/blind takes no input images: /)])
    expect(validateGraph(graph, MODELS).error).toBeUndefined()
  })

  it('makes valid graphs for the models that there are', () => {
    const films = KNOWN_MODELS.filter(({ video }) => video?.modes.includes('image'))
    const painters = KNOWN_MODELS.filter(({ output }) => output === undefined)
    // An empty list would leave one side of the pairs undefined or skip the loop altogether, so
    // this is checked first.
    expect([films.length, painters.length]).not.toContain(0)
    for (const aspect of ['16:9', '9:16', '1:1']) {
      // Runs to the length of the longer list and wraps round in the shorter one. With 3 films and
      // 5 painters, the films used are 0, 1, 2, 0, 1, so each model is tried at least once.
      for (let i = 0; i < Math.max(films.length, painters.length); i++) {
        const [clip, still] = [films[i % films.length], painters[i % painters.length]]
        const story = {
          aspect,
          keyframe: { model: still?.id },
          video: { model: clip?.id },
          cards: [mina],
          shots: [shot],
        }
        const result = compileStory(story, KNOWN_MODELS)
        expect(validateGraph('graph' in result ? result.graph : result)).toMatchObject({ graph: {} })
      }
    }
  })

  it('notes once that a model picks the length of its clips', () => {
    // Two shots use the model, but only one note is expected. Without a keyframe the clips must
    // also be text_to_video.
    const { graph, notes } = compiled({ video: { model: FREE.id }, shots: [shot, shot] })
    expect(node(graph, 'v_1-2')).toMatchObject({ kind: 'text_to_video', params: {} })
    expect(notes).toEqual([expect.stringMatching(/^test\/free picks each clip's length itself/)])
  })

  it.each([
    [[], 'the story must be an object { cards?, shots, keyframe?, video?, … }'],
    [{ shots: [] }, 'shots must be a non-empty array'],
    [{ shots: Array(31).fill(0) }, 'at most 30 shots in one story — split'],
    [{ cards: Array(13).fill(0) }, 'cards must be an array of at most 12'],
    [{ stage: 'film' }, 'stage must be storyboard or video'],
    [{ aspect: 'constructor' }, 'aspect must be one of 16:9, 9:16, 1:1'],
    [{ output: 'a/b' }, 'output must be a plain name (letters, digits, - _ and spaces)'],
    [{ keyframe: video }, 'keyframe.model must be an image model (image_models): test/steps'],
    [
      { video: undefined },
      'video {model, params?} is required (or stage "storyboard" with a keyframe model)',
    ],
    [{ video: keyframe }, 'video.model must be a video model (image_models): test/sized'],
    [{ video: { model: FRAMES.id } }, 'test/frames cannot do text_to_video (no keyframe model)'],
    [{ stage: 'storyboard' }, 'a storyboard needs keyframe {model}: an image model'],
    [{ style: ' ' }, 'style must be a non-empty string'],
    [{ cards: [{ ...mina, id: 'a b' }] }, 'cards[0].id must match [A-Za-z0-9_-]{1,30}'],
    [{ cards: [mina, mina] }, 'card id "mina" is used twice'],
    [{ cards: [{ ...mina, role: 'style' }] }, 'cards[0].role must be character or location'],
    [{ cards: [{ ...mina, refs: [' '] }] }, 'cards[0].refs must be at most 4 image paths'],
    [{ shots: [0] }, 'shots[0] must be an object'],
    [{ shots: [shot, { ...shot, shot: 1 }] }, 'shot id "1-1" is used twice'],
    [{ shots: [{ ...shot, characters: 'mina' }] }, 'shots[0].characters must be an array of card ids'],
    [{ shots: [{ ...shot, characters: ['joe'] }] }, 'shots[0] uses card "joe", which is not in cards'],
    [
      { cards: [mina], shots: [{ ...shot, location: 'mina' }] },
      'shots[0].location "mina" is a character card',
    ],
    [
      { cards: [park], shots: [{ ...shot, characters: ['park'] }] },
      'shots[0].characters: "park" is a location card',
    ],
    [
      { shots: Array(7).fill({ ...shot, duration: 43 }) },
      'the shots last 301 s; one story is at most 300 s — split it into parts',
    ],
  ])('refuses %j', (part, error) => {
    // A part replaces fields of a valid story, so its fault is the only one, and "video:
    // undefined" removes the model. The array is passed as it is, because spreading an empty one
    // would leave the valid story.
    const story = Array.isArray(part) ? part : { video, shots: [shot], ...part }
    expect(compileStory(story, MODELS)).toEqual({ error: expect.stringContaining(error) })
  })
})

describe('reading back', () => {
  // Written just as storyOf returns it, with the stage, empty parameters and shot numbers spelled
  // out. The ids run b, a, so sorting by id would give the wrong order.
  const story = {
    title: '산책',
    style: 'noir',
    aspect: '16:9',
    stage: 'video',
    keyframe: { model: SIZED.id, params: { quality: 'low' } },
    video: { model: STEPS.id, params: {} },
    output: 'walk',
    cards: [mina, park],
    shots: [
      { id: 'b', ...shot, shot: 1, location: 'park', characters: ['mina'], lens: 50 },
      { id: 'a', ...shot, shot: 2 },
    ],
  }

  it('gives the story that was compiled', () => {
    expect(storyOf(compiled(story).graph, MODELS)).toEqual(story)
    // toEqual treats an undefined field like an absent one, so the video may be missing from the
    // result. The output must come back without the board's suffix.
    const board = { ...story, stage: 'storyboard', video: undefined }
    expect(storyOf(compiled(board).graph, MODELS)).toEqual(board)
    expect(storyOf({ nodes: [], edges: [] }, MODELS)).toBeUndefined()
  })

  it('lets the aspect of a film be changed', () => {
    const read = storyOf(compiled(story).graph, MODELS)
    // Fails if the reading leaves the old size or aspect_ratio in the model parameters, since
    // those would win over the new aspect.
    const { graph } = compiled({ ...read, aspect: '9:16' })
    expect(node(graph, 'k_a')?.params.size).toBe('1024x1536')
    expect(node(graph, 'v_a')?.params.aspect_ratio).toBe('9:16')
  })

  it.each([
    ['a size of the keyframes alone', { keyframe: { ...keyframe, params: { size: '1024x1024' } } }],
    [
      'a size that wins over the aspect',
      { aspect: '16:9', keyframe: { ...keyframe, params: { size: '1024x1024' } } },
    ],
    ['an aspect that the clips cannot have', { aspect: '1:1', keyframe }],
  ])('asks the models for the same again after %s', (_, part) => {
    const { graph } = compiled({ video, shots: [shot], ...part })
    // Compares graphs and not stories: the aspect may be read back in another form, as long as the
    // models are asked for the same thing.
    expect(compiled(storyOf(graph, MODELS)).graph).toEqual(graph)
  })

  it('follows a clip through the nodes that the person has put behind it', () => {
    const { graph } = compiled(story)
    graph.nodes.push({ id: 't', kind: 'trim', where: 'local', params: {} })
    // Must run before the edge from v_b to the trim is added. Otherwise that edge would be changed
    // too, and the trim would feed itself.
    for (const edge of graph.edges) if (edge.from === 'v_b') edge.from = 't'
    graph.edges.push({ from: 'v_b', to: 't', port: 'video', type: 'video' })
    // Puts s_a before s_b in the list of nodes, so the right order can come only from following
    // the edges.
    graph.nodes.reverse()
    expect(shotOrder(graph).map(({ id }) => id)).toEqual(['s_b', 's_a'])
  })
})

// The rows cover a tie (7.5 between 5 and 10), a frame count over the maximum (193 becomes 161, or
// 10 s), a model without a length, rounding (4.5 to 5) and a whole number over its maximum (60 to
// 12).
it.each([
  [STEPS, 7.5, { duration: '5' }, 5],
  [STEPS, 8, { duration: '10' }, 10],
  [FRAMES, 5, { num_frames: 81 }, 5],
  [FRAMES, 12, { num_frames: 161 }, 10],
  [FREE, 5, {}, null],
  [film('test/whole', [], { duration: whole(3, 12) }), 4.5, { duration: 5 }, 5],
  [film('test/whole', [], { duration: whole(3, 12) }), 60, { duration: 12 }, 12],
])('asks $id for %d s', (one, want, params, seconds) => {
  expect(durationParams(one, want)).toEqual({ params, seconds })
})

// The same aspect is asked for as a size, as a ratio, or not at all if the model has no matching
// choice.
it.each([
  [SIZED, '1:1', { size: '1024x1024' }],
  [FRAMES, '1:1', { ratio: '1:1' }],
  [STEPS, '1:1', {}],
  [STEPS, undefined, {}],
])('asks $id for the aspect %s', (one, aspect, params) => {
  expect(aspectParams(one, aspect)).toEqual(params)
})
