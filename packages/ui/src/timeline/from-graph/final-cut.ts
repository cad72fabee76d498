// Finds the clips and sounds of a film in the graph that generates it.
import {
  type FlowGraph,
  type FlowNode,
  type ImageModelView,
  isMediaPath,
  isOneOf,
  VIDEO_MODEL_KINDS,
} from '@pelmoria/contract'

type Models = readonly Pick<ImageModelView, 'id' | 'params'>[]

/** The assumed length of a clip whose length the graph does not contain. */
const UNKNOWN_SECONDS = 5
const BEDS_MAX = 20

interface CutClip {
  /** The node whose result is shown. */
  clip: string
  /** The part of that result that is shown, in seconds. */
  start: number
  end: number
}

/** Sound under the whole film. */
interface SoundBed {
  /** The node that makes the sound. */
  sound: string | null
  offset: number
  volume: number
}

export interface GraphCut {
  clips: CutClip[]
  audio: SoundBed[]
  /** The file paths of nodes that import a file instead of generating one, by node id. */
  files?: Readonly<Record<string, string>>
}

/** A number, also when it is written as a text. */
const numOf = (value: unknown): number | undefined => {
  const number = typeof value === 'string' && value.trim() !== '' ? Number(value) : value
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined
}

const nodeOf = ({ nodes }: FlowGraph, id: string): FlowNode | undefined =>
  nodes.find((node) => node.id === id)

const sourcesOf = ({ edges }: FlowGraph, id: string, port: string): string[] =>
  edges.filter((edge) => edge.to === id && edge.port === port).map(({ from }) => from)

const videoIn = (graph: FlowGraph, id: string): string | undefined => sourcesOf(graph, id, 'video')[0]

const trimOf = (params: FlowNode['params'], full: number): { start: number; end: number } => {
  const start = Math.max(0, numOf(params.start) ?? 0)
  const seconds = numOf(params.seconds)
  const end = numOf(params.end) ?? (seconds === undefined ? full : start + seconds)
  return { start, end: Math.max(start, end) }
}

/** The node that joins the film's clips, and the nodes that lay sound under the joined film. */
export const finalCut = (graph: FlowGraph): { concat: string; audio: string[] } | undefined => {
  const findConcat = (
    id: string | undefined,
    beds: string[],
  ): { concat: string; audio: string[] } | undefined => {
    const kind = id === undefined || beds.length > BEDS_MAX ? undefined : nodeOf(graph, id)?.kind
    if (id === undefined || kind === undefined) return undefined
    if (kind === 'concat') return { concat: id, audio: beds }
    return kind === 'add_audio' ? findConcat(videoIn(graph, id), [id, ...beds]) : undefined
  }
  for (const output of graph.nodes.filter(({ kind }) => kind === 'video_output'))
    for (const source of sourcesOf(graph, output.id, 'video')) {
      const cut = findConcat(source, [])
      if (cut) return cut
    }
  // No output leads to a joined film, so take one that no other node uses.
  const unused = graph.nodes.find(
    ({ id, kind }) => kind === 'concat' && !graph.edges.some(({ from }) => from === id),
  )
  return unused && { concat: unused.id, audio: [] }
}

/** The length of a node's video in seconds, from the settings in the graph; `UNKNOWN_SECONDS` if they do not tell. */
export const lengthOf = (
  graph: FlowGraph,
  id: string | undefined,
  models: Models,
  visited: ReadonlySet<string> = new Set(),
): number => {
  const node = id === undefined || visited.has(id) ? undefined : nodeOf(graph, id)
  if (!node) return UNKNOWN_SECONDS
  const lengthFrom = (source: string | undefined): number =>
    lengthOf(graph, source, models, new Set([...visited, node.id]))
  if (isOneOf(VIDEO_MODEL_KINDS, node.kind)) {
    const byDefault = models.find((model) => model.id === node.model)?.params.duration?.default
    const seconds = numOf(node.params.duration) ?? numOf(byDefault) ?? 0
    return seconds > 0 ? seconds : UNKNOWN_SECONDS
  }
  if (node.kind === 'trim') {
    const { start, end } = trimOf(node.params, lengthFrom(videoIn(graph, node.id)))
    return end - start
  }
  if (node.kind === 'concat') {
    const clips = sourcesOf(graph, node.id, 'video')
    return clips.length > 0 ? clips.reduce((sum, clip) => sum + lengthFrom(clip), 0) : UNKNOWN_SECONDS
  }
  return node.kind === 'add_audio' ? lengthFrom(videoIn(graph, node.id)) : UNKNOWN_SECONDS
}

/** The film that the graph generates; null if the graph joins no clips. */
export const timelineOf = (graph: FlowGraph | null | undefined, models: Models = []): GraphCut | null => {
  const cut = graph && finalCut(graph)
  if (!cut) return null
  const clips = sourcesOf(graph, cut.concat, 'video').map((source) => stretchOf(graph, source, models))
  const audio = cut.audio.map((id): SoundBed => {
    const params = nodeOf(graph, id)?.params ?? {}
    return {
      sound: sourcesOf(graph, id, 'audio')[0] ?? null,
      offset: Math.max(0, numOf(params.offset) ?? 0),
      volume: numOf(params.volume) ?? 1,
    }
  })
  const files = importedFiles(graph)
  return { clips, audio, ...(Object.keys(files).length > 0 && { files }) }
}

const importedFiles = ({ nodes }: FlowGraph): Record<string, string> =>
  Object.fromEntries(
    nodes.flatMap(({ id, kind, params: { path } }) =>
      (kind === 'video_input' || kind === 'audio_input') && isMediaPath(path) ? [[id, path]] : [],
    ),
  )

/** For a trimmed clip, refers to the untrimmed source, so that a dissolve can use the frames beyond its edges. */
const stretchOf = (graph: FlowGraph, source: string, models: Models): CutClip => {
  const node = nodeOf(graph, source)
  if (node?.kind !== 'trim') return { clip: source, start: 0, end: lengthOf(graph, source, models) }
  const clip = videoIn(graph, source)
  const full = clip === undefined ? UNKNOWN_SECONDS : lengthOf(graph, clip, models)
  const { start, end } = trimOf(node.params, full)
  // If the source's length is unknown, a trim may begin after the assumed end.
  return { clip: clip ?? source, start, end: end > start ? end : start + UNKNOWN_SECONDS }
}
