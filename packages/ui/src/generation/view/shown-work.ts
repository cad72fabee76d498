import type { FlowGraph, FlowRun, GraphEntry, ResultEntry } from '@pelmoria/contract'
import { isVideoGraph } from '../is-video-graph'
import type { ImageState } from '../list/image-list'
import { isResultPicture } from '../media-file'

export type App = 'image' | 'video'

/** The person's unsaved copy of a graph. */
export interface Draft {
  name: string
  /** The version of the file that a save may replace. */
  base: number
  graph: FlowGraph
}

/** The graph on screen, with its runs and results. */
export interface ShownWork {
  /** The graphs to choose from. */
  graphs: readonly GraphEntry[]
  /** Undefined when there is no graph. */
  name?: string
  /** The graph's file, unless it was deleted. */
  entry?: GraphEntry
  /** The graph with the person's unsaved changes. */
  graph?: FlowGraph
  runs: readonly FlowRun[]
  liveRun?: FlowRun
  /** The live run, or else the newest. */
  run?: FlowRun
  results: readonly ResultEntry[]
  /** The pictures of the latest finished run. */
  latestPictures: readonly string[]
}

/** The graph that ran last, or else the one that was changed last. */
const newestGraph = (graphs: readonly GraphEntry[], runs: readonly FlowRun[]): GraphEntry | undefined =>
  graphs.find(({ name }) => name === runs[0]?.graph) ??
  graphs.reduce<GraphEntry | undefined>(
    (newest, entry) => (newest && newest.updatedAt >= entry.updatedAt ? newest : entry),
    undefined,
  )

export const shownWork = (
  app: App,
  list: ImageState,
  { draft, picked }: { draft?: Draft; picked?: string },
): ShownWork => {
  const graphs = app === 'video' ? list.graphs.filter(({ graph }) => isVideoGraph(graph)) : list.graphs
  const entry = draft
    ? list.graphs.find(({ name }) => name === draft.name)
    : (graphs.find(({ name }) => name === picked) ?? newestGraph(graphs, list.runs))
  const name = draft?.name ?? entry?.name
  const runs = list.runs.filter(({ graph }) => graph === name)
  const liveRun = runs.find(({ status }) => status === 'running')
  const ended = runs.find(({ status }) => status !== 'running')
  return {
    graphs,
    name,
    entry,
    graph: draft?.graph ?? entry?.graph ?? undefined,
    runs,
    liveRun,
    run: liveRun ?? runs[0],
    results: list.results.filter(({ graph }) => graph === name),
    latestPictures: Object.values(ended?.nodes ?? {}).flatMap(({ files = [] }) =>
      files.filter(isResultPicture),
    ),
  }
}

export const titleOf = ({ name, graph }: ShownWork, fallback: string): string =>
  graph?.title || name || fallback
