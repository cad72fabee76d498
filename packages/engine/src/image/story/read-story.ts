/*
 * Turns the unknown value of a story into a StoryPlan, or stops at the first rule that it breaks.
 * The outer shape, stage, aspect and output are checked first, then the models, then the style,
 * and the cards and shots last. The keyframe model is settled before the video model, because its
 * presence decides whether clips start from an image or from text.
 */
import { type Fields, fields, isRecord } from '@pelmoria/contract'
import { cut } from '../../core'
import type { ModelAdapter } from '../flow/model-adapter'
import { need } from '../graph-files/graph-fault'
import { str } from '../kinds/params'
import { plainName } from '../kinds/plain-name'
import { TEXT_MAX } from '../kinds/story/story-kinds'
import { aspectParams } from './model-params'
import { type PlannedCard, type PlannedShot, readCards, readShots } from './read-shots'
import { ASPECT_SIZE } from './story-record'

const MAX_SHOTS = 30
const MAX_CARDS = 12
const TITLE_MAX = 120
const OUTPUT_MAX = 50

/** A model with the parameters for its nodes. */
export interface PlannedModel {
  model: ModelAdapter
  params: Fields
}

/** A story whose references are all valid. */
export interface StoryPlan {
  title: string
  style?: string
  output: string
  cards: PlannedCard[]
  shots: PlannedShot[]
  keyframe?: PlannedModel
  /** Undefined for a storyboard. */
  video?: PlannedModel
}

/**
 * Validates a story that an agent wrote. Throws the first fault, so the order of the checks matters. Lengths, numbers
 * and camera terms are checked later by the kinds of nodes.
 */
export const readStory = (raw: unknown, models: readonly ModelAdapter[]): StoryPlan => {
  need(isRecord(raw), 'the story must be an object { cards?, shots, keyframe?, video?, … }')
  // Without a stage the story is a video, so it then needs a video model.
  const { shots, cards = [], stage = 'video', aspect, style } = raw
  need(Array.isArray(shots) && shots.length > 0, 'shots must be a non-empty array')
  need(
    shots.length <= MAX_SHOTS,
    `at most ${MAX_SHOTS} shots in one story — split a longer film into parts (each its own story graph) and join their outputs with video_input → concat`,
  )
  need(Array.isArray(cards) && cards.length <= MAX_CARDS, `cards must be an array of at most ${MAX_CARDS}`)
  need(stage === 'storyboard' || stage === 'video', 'stage must be storyboard or video')
  need(isAspect(aspect), `aspect must be one of ${Object.keys(ASPECT_SIZE).join(', ')}`)
  const output = plainName(raw.output ?? 'story', OUTPUT_MAX)
  need(output, 'output must be a plain name (letters, digits, - _ and spaces)')

  const keyframe = raw.keyframe === undefined ? undefined : keyframeModel(raw.keyframe, aspect, models)
  // For a storyboard, raw.video is not even looked at, so a faulty one there does not matter.
  const video =
    stage === 'video' ? videoModel(raw.video, aspect, models, keyframe ? 'image' : 'text') : undefined
  // Only a storyboard can fail here, since videoModel has already thrown if a video stage has no
  // usable model.
  need(keyframe || video, 'a storyboard needs keyframe {model}: an image model')

  const hasStyle = typeof style === 'string' && style.trim() !== '' && style.length <= TEXT_MAX
  need(style === undefined || hasStyle, 'style must be a non-empty string')
  // Must come before readShots, which resolves the card ids of the shots against this list.
  const plannedCards = readCards(cards)
  return {
    title: cut(str(raw.title).trim(), TITLE_MAX),
    ...(hasStyle && { style: style.trim() }),
    output,
    cards: plannedCards,
    shots: readShots(shots, plannedCards),
    ...(keyframe && { keyframe }),
    ...(video && { video }),
  }
}

/**
 * Looks at own keys only, so that inherited names such as "constructor" do not pass as an aspect.
 */
const isAspect = (aspect: unknown): aspect is string | undefined =>
  aspect === undefined || Object.hasOwn(ASPECT_SIZE, str(aspect))

/**
 * The story's own parameters are spread last and win: aspect 16:9 with an own size of 1024x1024
 * asks for 1024x1024.
 */
const withAspectParams = (model: ModelAdapter, own: unknown, aspect: string | undefined): PlannedModel => ({
  model,
  params: { ...aspectParams(model, aspect), ...fields(own) },
})

const keyframeModel = (
  raw: unknown,
  aspect: string | undefined,
  models: readonly ModelAdapter[],
): PlannedModel => {
  const { model: id, params } = fields(raw)
  // An adapter without an output field counts as an image model, so a video model's id is refused
  // here.
  const model = models.find((known) => known.id === id && known.output === undefined)
  need(model, `keyframe.model must be an image model (image_models): ${id}`)
  return withAspectParams(model, params, aspect)
}

const videoModel = (
  raw: unknown,
  aspect: string | undefined,
  models: readonly ModelAdapter[],
  mode: 'image' | 'text',
): PlannedModel => {
  need(raw !== undefined, 'video {model, params?} is required (or stage "storyboard" with a keyframe model)')
  const { model: id, params } = fields(raw)
  const model = models.find((known) => known.id === id && known.output === 'video')
  need(model?.video, `video.model must be a video model (image_models): ${id}`)
  // A model with only the image mode is refused if the story has no keyframe model, and one with
  // only the text mode if it has one.
  need(
    model.video.modes.includes(mode),
    `${id} cannot do ${mode === 'image' ? 'image_to_video (from the keyframes)' : 'text_to_video (no keyframe model)'}`,
  )
  return withAspectParams(model, params, aspect)
}
