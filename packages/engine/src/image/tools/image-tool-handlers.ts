/*
 * Answers the tool calls with which an agent lists models, writes graphs and stories, starts runs
 * and reads their results. Graphs pass through one save step that refuses video nodes where the
 * video app is missing, writes the file and then prices it. A story is first compiled to a graph
 * and takes the same path. Runs go through the requests of the service, while results are read
 * from its runs. Refusals are thrown as errors with texts written for the agent.
 */
import path from 'node:path'
import {
  type FlowGraph,
  fields,
  isOneOf,
  records,
  STORY_KINDS,
  VIDEO_KINDS,
  VIDEO_MODEL_KINDS,
} from '@pelmoria/contract'
import { toolText, toolTexts } from '../../tool-servers'
import { readGraph, type SaveMode, writeGraph } from '../graph-files/graph-files'
import { imageDir } from '../graph-files/image-folder'
import { KNOWN_MODELS } from '../models/model-list'
import type { ImageService } from '../service/image-service'
import { modelView } from '../service/model-views'
import { compileStory } from '../story/compile-story'
import { storyOf } from '../story/story-of'
import { ANSWER_WITHIN_S } from './answer-within'
import { EDIT_DOCS, STORY_DOCS, VIDEO_DOCS } from './kind-docs'
import { reportRun } from './run-report'
import { RESULT_TEXTS } from './texts'

/**
 * Limits for a compiled story. The text storyTooBig in texts.ts repeats both numbers, so change
 * them together.
 */
const NODES_MAX = 120
const EDGES_MAX = 400

/**
 * Everything is bound to one conversation: sessionKey goes to the folder watch and the run
 * requests, cwd to each read and write of a graph.
 */
export interface ImageToolDeps {
  service: ImageService
  sessionKey: string
  /** The conversation's folder. */
  cwd: string
  /** Whether the video app is installed. */
  video: boolean
}

/**
 * The list force holds ids of nodes to make again although they are cached, and on holds the id of
 * another PC.
 */
interface RunInput {
  name: string
  force?: string[]
  on?: string
}

/**
 * All fields are optional: without run_id the run is looked up by name, and without a name any
 * graph will do.
 */
interface ResultsInput {
  name?: string
  run_id?: string
  wait_seconds?: number
}

const pictureItem = (jpeg: Uint8Array) => ({
  type: 'image' as const,
  data: Buffer.from(jpeg).toString('base64'),
  mimeType: 'image/jpeg',
})

/** The node kinds in a graph that belong to the video app, without duplicates. */
const videoKindsIn = (graph: unknown): string[] => {
  // The graph comes straight from the agent and is not validated yet, so its nodes are read as
  // unknown data. Kinds trim, concat, trim give trim, concat.
  const kinds = records(fields(graph).nodes).map(({ kind }) => String(kind))
  return [...new Set(kinds.filter((kind) => isOneOf([...STORY_KINDS, ...VIDEO_KINDS], kind)))]
}

/**
 * Takes a missing graph too and then returns an empty list.
 */
const shotsIn = (graph: FlowGraph | null | undefined) =>
  (graph?.nodes ?? []).filter(({ kind }) => kind === 'shot')

export const imageToolHandlers = ({ service, sessionKey, cwd, video }: ImageToolDeps) => {
  const { folders, requests, runs } = service
  const { keys, pixels } = service.deps

  const refuseVideo = (graph: unknown): void => {
    // With the app installed the list stays empty and nothing is refused.
    const kinds = video ? [] : videoKindsIn(graph)
    if (kinds.length > 0) throw new Error(RESULT_TEXTS.notInstalled(kinds))
  }

  /** Writes a graph. Returns what a run of it would cost. */
  const save = async (name: string, graph: unknown, mode: SaveMode): Promise<string> => {
    // Must come before the write, so that a refused graph leaves no file behind.
    refuseVideo(graph)
    // The steps below use the name in the written graph, not the one that was passed in.
    const saved = writeGraph(cwd, name, graph, mode).graph.name
    folders.watch(sessionKey, cwd)
    folders.changed(sessionKey, cwd)
    // The plan gets only the folder and the name, so the graph has to be written before it can be
    // priced. Missing keys do not undo the save: they only add a sentence to the answer.
    const { paidNodes, usd, missingKeys } = await runs.plan({ cwd, name: saved })
    const file = path.join(imageDir(cwd), `${saved}.json`)
    const missing = missingKeys.length > 0 ? RESULT_TEXTS.missingKeys(missingKeys) : ''
    return RESULT_TEXTS.saved(saved, file, paidNodes.length, usd) + missing
  }

  return {
    image_models: async () => {
      // Wait for the keys first, because the view of each model is built from them.
      await keys.ready()
      const models = runs.models.map((model) => modelView(model, keys))
      // Without the video app, models with video output are left out. The instructions rely on
      // this: seeing such a model tells an agent that the app has been installed since.
      const shown = video ? models : models.filter(({ output }) => output !== 'video')
      const kinds = [...EDIT_DOCS, ...(video ? [...STORY_DOCS, ...VIDEO_DOCS] : [])]
      return toolTexts(JSON.stringify(shown, null, 1), RESULT_TEXTS.kinds(kinds))
    },

    image_graph_create: async ({ name, graph }: { name: string; graph: unknown }) =>
      toolText(await save(name, graph, 'create')),

    image_graph_edit: async ({ name, graph }: { name: string; graph: unknown }) =>
      toolText(await save(name, graph, 'replace')),

    video_story: async ({ name, story }: { name: string; story: unknown }) => {
      if (!video) throw new Error(RESULT_TEXTS.notInstalled())
      const compiled = compileStory(story, KNOWN_MODELS)
      if ('error' in compiled) throw new Error(RESULT_TEXTS.invalidStory(compiled.error))
      const { graph, notes } = compiled
      const { nodes, edges } = graph
      // Exactly 120 nodes and 400 edges still pass. The check comes before the save, so a story
      // that is too big leaves an existing graph as it was.
      if (nodes.length > NODES_MAX || edges.length > EDGES_MAX) {
        throw new Error(RESULT_TEXTS.invalidStory(RESULT_TEXTS.storyTooBig(nodes.length, edges.length)))
      }
      const known = readGraph(cwd, name)
      // A story may replace only a graph that has at least one shot node. This keeps a graph built
      // by hand from being overwritten by a story of the same name.
      if (known && shotsIn(known.graph).length === 0) throw new Error(RESULT_TEXTS.noStory(name))
      const saved = await save(name, graph, known ? 'replace' : 'create')
      const shots = shotsIn(graph)
      // A duration that is no number counts as 0: 4, "6" and a missing one add up to 10.
      const seconds = shots.reduce((sum, { params }) => sum + (Number(params.duration) || 0), 0)
      return toolTexts(
        saved,
        [RESULT_TEXTS.shots(shots.length, seconds), ...notes.map((note) => `- ${note}`)].join('\n'),
      )
    },

    video_story_get: async ({ name }: { name: string }) => {
      const graph = readGraph(cwd, name)?.graph
      // A missing graph and a graph that yields no story end in the same error.
      const story = graph && storyOf(graph)
      if (!story) throw new Error(RESULT_TEXTS.storyMissing(name))
      return toolText(JSON.stringify(story, null, 1))
    },

    image_run: async ({ name, force = [], on }: RunInput) => {
      const graph = readGraph(cwd, name)?.graph
      // The file is checked again here, since it can hold video nodes that did not come through
      // save in this conversation.
      refuseVideo(graph)
      // An empty on is dropped, so the run is requested as one without another PC.
      const run = await requests.run(sessionKey, { cwd, name, force, on: on || undefined })
      // Only picks the closing hint: one video model node is enough for the text about waiting for
      // minutes.
      const isLong = graph?.nodes.some(({ kind }) => isOneOf(VIDEO_MODEL_KINDS, kind))
      return toolText(
        RESULT_TEXTS.started(run.id, run.graph, run.estimateUsd) +
          (isLong ? RESULT_TEXTS.waitForVideo : RESULT_TEXTS.waitForResults),
      )
    },

    image_pcs: async () => {
      const pcs = await service.pcs()
      return toolText(pcs.length > 0 ? pcs.map(RESULT_TEXTS.pc).join('\n') : RESULT_TEXTS.noPcs)
    },

    image_results: async ({ name, run_id, wait_seconds = 0 }: ResultsInput) => {
      // Models send empty strings for optional texts.
      const id = run_id || runs.list(cwd).find(({ graph }) => !name || graph === name)?.id
      if (id === undefined) throw new Error(RESULT_TEXTS.noRuns)
      // Keeps the wait between 0 and 590 seconds: -5 becomes 0 and 900 becomes 590. An agent that
      // needs longer has to call again.
      const wait = Math.min(Math.max(wait_seconds, 0), ANSWER_WITHIN_S)
      // waitFor takes milliseconds, so the longest wait is 590000.
      const run = await runs.waitFor(cwd, id, wait * 1000)
      if (!run) throw new Error(RESULT_TEXTS.noRun(id))
      const { text, previews } = await reportRun(cwd, run, pixels)
      return { content: [...toolText(text).content, ...previews.map(pictureItem)] }
    },
  }
}
