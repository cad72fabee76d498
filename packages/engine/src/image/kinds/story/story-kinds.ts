/*
 * Builds prompt text from the parameters of cards and shots without calling a model. `check`
 * validates the parameters; `known` and `run` then get their text from the same helper, so what is
 * foretold before a run equals what the run delivers. A shot also takes in the texts of the cards
 * connected to it, which is why it cannot foretell its own until those are given. The checks and
 * the docs for agents draw their words from one vocabulary.
 */
import type { Fields, FlowNode } from '@pelmoria/contract'
import { type NodeInputs, type TextValue, textValue } from '../../flow/flow-value'
import type { NodeKinds } from '../../flow/node-kind'
import { textIn } from '../inputs'
import { type Check, first, never, only, optEnum, optInt, str } from '../params'
import { cardText, shotText } from './prompt-texts'
import { ANGLES, LIGHTS, MOVES, ROLE_WORD, SHOT_SIZES } from './vocabulary'

/** Limit for the film's look and for each text of a card or shot. */
export const TEXT_MAX = 2000

export const SHOT_PARAMS = [
  'scene',
  'shot',
  'duration',
  'action',
  'dialogue',
  'size',
  'angle',
  'move',
  'lens',
  'light',
  'camera',
] as const

const ROLES = Object.keys(ROLE_WORD)

/**
 * `optInt` and `optText` let undefined pass, so a required parameter puts this check in front of
 * them.
 */
const needed =
  (params: Fields, key: string): Check =>
  () =>
    params[key] === undefined ? `${key} is required` : null

const neededInt = (params: Fields, key: string, max: number): Check[] => [
  needed(params, key),
  optInt(params, key, 1, max),
]

/**
 * `filled` also refuses text made only of blanks. The length is measured untrimmed, and exactly
 * 2000 characters still pass.
 */
const optText =
  (params: Fields, key: string, filled = false): Check =>
  () => {
    const value = params[key]
    if (value === undefined) return null
    if (typeof value !== 'string' || (filled && value.trim() === '')) {
      return `${key} must be a ${filled ? 'non-empty ' : ''}string`
    }
    return value.length > TEXT_MAX ? `${key} is too long (≤ ${TEXT_MAX})` : null
  }

const neededText = (params: Fields, key: string): Check[] => [needed(params, key), optText(params, key, true)]

/**
 * Puts `params.` before the fault of the inner checks, as in "params.scene is required"; null
 * stays null.
 */
const ofParams =
  (...checks: Check[]): Check =>
  () => {
    const fault = first(...checks)
    return fault && `params.${fault}`
  }

/** Not cached: making the text is free, and its hash is part of the cache key of everything made from it. */
const TEXT_NODE = { output: 'text', where: 'local', paid: false, cached: false } as const

const cardValue = ({ params }: FlowNode): TextValue => textValue(cardText(params))

const shotValue = ({ params }: FlowNode, inputs: NodeInputs): TextValue =>
  textValue(shotText(params, textIn({ inputs }, 'card')))

/** The nodes at the start of a film's graph: cards for people, places and style, and one node for each shot. */
export const STORY_NODE_KINDS: NodeKinds<'card' | 'shot'> = {
  card: {
    // Reference pictures. `compileStory` also connects them to the keyframes.
    inputs: { image: { type: 'image', multi: true, required: never } },
    ...TEXT_NODE,
    // `str` turns a missing role into an empty string, which is not in ROLES, so the role is
    // required although `optEnum` would let undefined pass. A style card needs no name, for
    // `cardText` leaves it out.
    check: ({ params }) =>
      first(
        only(params, ['role', 'name', 'description']),
        ofParams(
          optEnum({ role: str(params.role) }, 'role', ROLES),
          ...(params.role === 'style' ? [] : neededText(params, 'name')),
          ...neededText(params, 'description'),
        ),
      ),
    known: async (node) => [cardValue(node)],
    run: async ({ node }) => ({ values: [cardValue(node)], costUsd: 0 }),
  },
  shot: {
    inputs: { card: { type: 'text', multi: true, required: never } },
    ...TEXT_NODE,
    // `only` stands outside `ofParams`, so an unknown parameter is reported without the prefix,
    // and before any fault in the values.
    check: ({ params }) =>
      first(
        only(params, SHOT_PARAMS),
        ofParams(
          ...neededInt(params, 'scene', 999),
          ...neededInt(params, 'shot', 999),
          ...neededInt(params, 'duration', 60),
          ...neededText(params, 'action'),
          optText(params, 'dialogue'),
          optText(params, 'camera'),
          optEnum(params, 'size', Object.keys(SHOT_SIZES)),
          optEnum(params, 'angle', Object.keys(ANGLES)),
          optEnum(params, 'move', Object.keys(MOVES)),
          optEnum(params, 'light', Object.keys(LIGHTS)),
          optInt(params, 'lens', 8, 400),
        ),
      ),
    known: async (node, _, inputs) => {
      // Undefined `inputs` means not known yet, unlike inputs without any card, which are valid
      // because the port is optional.
      if (!inputs) throw new Error('the texts of its cards are not known yet')
      return [shotValue(node, inputs)]
    },
    run: async ({ node, inputs }) => ({ values: [shotValue(node, inputs)], costUsd: 0 }),
  },
}

/**
 * Lists the same keys that the checks accept, so the docs follow the vocabulary when it changes.
 */
const words = (vocabulary: Record<string, string>): string => Object.keys(vocabulary).join('|')

/** These lines stand in the list of node kinds that agents read. */
export const STORY_KIND_DOCS = {
  card: 'card {role: character|location|style, name, description} → text; port image: its reference images (input nodes). Use video_story rather than writing cards by hand.',
  shot: `shot {scene, shot, duration (s), action, dialogue?, size?, angle?, move?, lens? (mm), light?, camera? (free words)} → text (port card: the cards it uses) — sizes ${words(SHOT_SIZES)}; angles ${words(ANGLES)}; moves ${words(MOVES)}; lights ${words(LIGHTS)}.`,
}
