/*
 * Rebuilds a story record from the nodes and edges of a graph. Shots come in film order from
 * shotOrder, and cards and reference pictures are found by following edges backwards. One keyframe
 * node and one clip node stand for the models of the whole film. Values that the record keeps
 * elsewhere, such as the aspect and the lengths, are taken out of the model parameters.
 */
import { type Fields, type FlowGraph, type FlowNode, isOneOf } from '@pelmoria/contract'
import type { ModelAdapter } from '../flow/model-adapter'
import { str } from '../kinds/params'
import { KNOWN_MODELS } from '../models/model-list'
import { aspectOf, aspectParamNames } from './aspect-of'
import { shotOrder } from './shot-order'
import {
  BOARD_SUFFIX,
  type StoryCard,
  type StoryModel,
  type StoryRecord,
  type StoryShot,
  storyIds,
} from './story-record'

const CLIP_KINDS = ['image_to_video', 'text_to_video'] as const

/** Reads the story back from a graph, including the person's changes. Undefined if the graph has no shot. */
export const storyOf = (
  graph: FlowGraph,
  models: readonly ModelAdapter[] = KNOWN_MODELS,
): StoryRecord | undefined => {
  const shots = shotOrder(graph)
  if (shots.length === 0) return undefined
  const { title, nodes, edges } = graph
  const byId = new Map(nodes.map((node) => [node.id, node]))
  /** The nodes that lead into a node, or only into one of its ports. */
  const sources = (id: string, port?: string): FlowNode[] =>
    edges
      .filter((edge) => edge.to === id && (port === undefined || edge.port === port))
      .flatMap(({ from }) => byId.get(from) ?? [])
  const followsShot = (id: string, port?: string) => sources(id, port).some(({ kind }) => kind === 'shot')

  // Takes the first match, so if keyframes differ from shot to shot, only this node's model and
  // parameters reach the record.
  const keyframe = nodes.find(({ id, kind }) => kind === 'generate' && followsShot(id, 'prompt'))
  const clip = nodes.find(({ id, kind }) => isOneOf(CLIP_KINDS, kind) && followsShot(id))
  const aspect = aspectOf(
    [clip, keyframe].filter((node) => node !== undefined),
    models,
  )
  // The aspect's parameters must go, because readStory lets a model's own parameters win. Left in,
  // they would hold the old format after someone changes the aspect.
  const modelOf = (node: FlowNode | undefined, ...leftOut: string[]): StoryModel | undefined =>
    node?.model === undefined
      ? undefined
      : {
          model: node.model,
          params: without(node.params, ['prompt', ...leftOut, ...aspectParamNames(node, aspect, models)]),
        }

  const cards = nodes.filter(({ kind }) => kind === 'card')
  const look = cards.find(({ params }) => params.role === 'style')
  const film = str(byId.get(storyIds.film)?.params.name)
  const board = str(byId.get(storyIds.board)?.params.name)
  // The film's name comes first. Without one, a board named "walk-storyboard" gives "walk", and a
  // board without the suffix gives its whole name.
  const output = film || (board.endsWith(BOARD_SUFFIX) ? board.slice(0, -BOARD_SUFFIX.length) : board)
  return {
    title,
    style: look && str(look.params.description),
    aspect,
    stage: clip ? 'video' : 'storyboard',
    keyframe: modelOf(keyframe),
    video: modelOf(clip, 'duration', 'num_frames'),
    output: output || undefined,
    cards: cards
      .filter(({ params }) => params.role !== 'style')
      .map((card) => storyCard(card, sources(card.id, 'image'))),
    shots: shots.map((shot) => storyShot(shot, sources(shot.id, 'card'))),
  }
}

const storyCard = ({ id, params }: FlowNode, pictures: readonly FlowNode[]): StoryCard => {
  // Only input nodes have a path to report, so a picture that another kind of node makes is not
  // listed as a reference.
  const refs = pictures.filter(({ kind }) => kind === 'input').map((picture) => str(picture.params.path))
  return {
    id: cardId(id),
    role: str(params.role),
    name: str(params.name),
    description: str(params.description),
    ...(refs.length > 0 && { refs }),
  }
}

const storyShot = ({ id, params }: FlowNode, cards: readonly FlowNode[]): StoryShot => {
  const ofRole = (role: string) =>
    cards.filter((card) => card.params.role === role).map((card) => cardId(card.id))
  // A record has room for one location, so only the first connected one is read.
  const [location] = ofRole('location')
  const characters = ofRole('character')
  return {
    id: id.replace(/^s_/, ''),
    ...params,
    ...(location && { location }),
    ...(characters.length > 0 && { characters }),
  }
}

/**
 * Removes the prefix that storyIds.card adds. A node id without it is returned unchanged.
 */
const cardId = (nodeId: string): string => nodeId.replace(/^c_/, '')

const without = (params: Fields, names: readonly string[]): Fields =>
  Object.fromEntries(Object.entries(params).filter(([name]) => !names.includes(name)))
