import type { FlowEdge, FlowGraph, FlowNode } from '@pelmoria/contract'
import type { ModelAdapter } from '../flow/model-adapter'
import { orFault } from '../graph-files/graph-fault'
import { isNum, numOr } from '../kinds/params'
import { durationParams } from './model-params'
import type { PlannedShot } from './read-shots'
import { type PlannedModel, readStory, type StoryPlan } from './read-story'
import { BOARD_SUFFIX, storyIds } from './story-record'

const KEYFRAME_PROMPT =
  'Storyboard keyframe: one single still frame showing the first moment of this shot, framed as described (camera movement is for the video; draw where it starts). Keep every character and place exactly as in the reference images and descriptions. No text, captions, panels or borders.'
const USUAL_SECONDS = 5
const MAX_REFS = 4
const OUTPUT_NAME_MAX = 60

/**
 * Converts a story into a graph that makes its film, or only the keyframes. The notes say what the models cannot do.
 */
export const compileStory = (
  story: unknown,
  models: readonly ModelAdapter[],
): { graph: FlowGraph; notes: string[] } | { error: string } =>
  orFault(() => new StoryGraph(readStory(story, models)).build())

class StoryGraph {
  private readonly nodes: FlowNode[] = []
  private readonly edges: FlowEdge[] = []
  private readonly notes: string[] = []

  constructor(private readonly plan: StoryPlan) {}

  build(): { graph: FlowGraph; notes: string[] } {
    const { title, style, cards, shots, video } = this.plan
    if (style) this.add(storyIds.look, 'card', { role: 'style', description: style })
    for (const { id, params, refs } of cards) {
      this.add(storyIds.card(id), 'card', params)
      refs.forEach((path, i) => {
        this.add(storyIds.ref(id, i + 1), 'input', { path })
        this.addEdge(storyIds.ref(id, i + 1), storyIds.card(id), 'image', 'image')
      })
    }
    const ends = shots.map((shot) => this.addShot(shot))
    if (video) this.addFilm(ends)
    else this.addBoard(ends)
    const graph = { ...(title && { title }), nodes: this.nodes, edges: this.edges }
    return { graph, notes: this.notes }
  }

  /** Adds the nodes of a shot. Returns the id of the last one. */
  private addShot(shot: PlannedShot): string {
    const { style, keyframe, video } = this.plan
    const id = storyIds.shot(shot.id)
    this.add(id, 'shot', shot.params)
    if (style) this.addEdge(storyIds.look, id, 'card', 'text')
    for (const card of shot.cards) this.addEdge(storyIds.card(card.id), id, 'card', 'text')
    if (keyframe) this.addKeyframe(shot, keyframe)
    return video ? this.addClip(shot, video) : storyIds.keyframe(shot.id)
  }

  private addKeyframe(shot: PlannedShot, { model, params }: PlannedModel): void {
    const id = storyIds.keyframe(shot.id)
    this.add(id, 'generate', { ...params, prompt: KEYFRAME_PROMPT }, model)
    this.addEdge(storyIds.shot(shot.id), id, 'prompt', 'text')
    const refs = referencesOf(shot)
    const most = model.edits ? Math.min(MAX_REFS, model.maxInputImages) : 0
    for (const ref of refs.slice(0, most)) this.addEdge(ref, id, 'image', 'image')
    if (refs.length <= most) return
    this.notes.push(
      most === 0
        ? `${model.id} takes no input images: the cards' reference images were left out of the keyframes (their descriptions are still in the text)`
        : `shot ${shot.id}: a keyframe takes ${most} reference images, so ${refs.length - most} were left out (one of each card's first, then a second of each)`,
    )
  }

  private addClip(shot: PlannedShot, { model, params }: PlannedModel): string {
    const id = storyIds.clip(shot.id)
    const { keyframe, shots } = this.plan
    const { duration } = shot.params
    const length = durationParams(model, numOr(duration, USUAL_SECONDS))
    this.add(id, keyframe ? 'image_to_video' : 'text_to_video', { ...params, ...length.params }, model)
    this.addEdge(storyIds.shot(shot.id), id, 'prompt', 'text')
    if (keyframe) this.addEdge(storyIds.keyframe(shot.id), id, 'image', 'image')
    if (length.seconds !== null && isNum(duration) && length.seconds !== duration) {
      this.notes.push(`shot ${shot.id}: ${model.id} makes ${length.seconds} s (asked ${duration} s)`)
    }
    if (length.seconds === null && shot === shots[0]) {
      this.notes.push(
        `${model.id} picks each clip's length itself (the prompt asks for the shot's seconds; its estimate counts its longest)`,
      )
    }
    return id
  }

  private addFilm(clips: readonly string[]): void {
    this.add(storyIds.cut, 'concat', {})
    for (const clip of clips) this.addEdge(clip, storyIds.cut, 'video', 'video')
    this.add(storyIds.film, 'video_output', { name: this.plan.output })
    this.addEdge(storyIds.cut, storyIds.film, 'video', 'video')
  }

  private addBoard(keyframes: readonly string[]): void {
    const name = [...this.plan.output].slice(0, OUTPUT_NAME_MAX - BOARD_SUFFIX.length).join('')
    this.add(storyIds.board, 'output', { name: `${name}${BOARD_SUFFIX}` })
    for (const keyframe of keyframes) this.addEdge(keyframe, storyIds.board, 'image', 'image')
  }

  private add(id: string, kind: FlowNode['kind'], params: FlowNode['params'], model?: ModelAdapter): void {
    const place = model ? { where: model.where ?? 'cloud', model: model.id } : { where: 'local' }
    this.nodes.push({ id, kind, params, ...place })
  }

  private addEdge(from: string, to: string, port: string, type: FlowEdge['type']): void {
    this.edges.push({ from, to, port, type })
  }
}

/** Reference pictures for the shot: the first one of each card, then the second ones, and so on. */
const referencesOf = ({ cards }: PlannedShot): string[] => {
  const rounds = Math.max(0, ...cards.map(({ refs }) => refs.length))
  return Array.from({ length: rounds }, (_, i) => i).flatMap((i) =>
    cards.filter(({ refs }) => i < refs.length).map(({ id }) => storyIds.ref(id, i + 1)),
  )
}
