/*
 * Builds the tool server that agents of a conversation connect to. It joins three things for each
 * tool: the text that describes it, the shape of its input and the handler that answers it. The
 * shapes are kept loose, and the handlers and the code behind them check the contents. Timeline
 * tools are passed in from outside and added at the end.
 */
import { type ToolKit, type Tools, toolServer } from '../../tool-servers'
import { type ImageToolDeps, imageToolHandlers } from './image-tool-handlers'
import { instructionsFor } from './instructions'
import { storyShape } from './story-shape'
import { FIELD_TEXTS, TOOL_TEXTS } from './texts'

interface ImageServerDeps extends ImageToolDeps {
  /** The tools for timelines, which belong to the video app. */
  timelines?(kit: ToolKit): Tools
}

/** Creates the tool server for graphs, films and their runs, for the agents of one conversation. */
export const imageMcpFor = (name: string, { timelines, ...deps }: ImageServerDeps) => {
  // Timeline tools need both the video app and a function that makes them. The instructions are
  // chosen by the same value, so agents are not told about timeline tools that the server lacks.
  const timelineTools = deps.video ? timelines : undefined
  const instructions = instructionsFor({ video: deps.video, timelines: !!timelineTools })
  return toolServer(name, instructions, (kit) => [
    ...imageTools(kit, imageToolHandlers(deps)),
    ...(timelineTools?.(kit) ?? []),
  ])
}

/**
 * The video story tools are registered without the video app too. Their calls then end in an error
 * text from the handlers.
 */
const imageTools = (kit: ToolKit, answers: ReturnType<typeof imageToolHandlers>): Tools => {
  const { tool, z } = kit
  const words = TOOL_TEXTS
  // In zod, describe returns a new schema, so this one stays without a description and can be
  // shared by several tools.
  const name = z.string()
  const optional = z.string().optional()
  const graph = graphShape(kit)
  const create = { name: name.describe(FIELD_TEXTS.newName), graph }
  const run = {
    name,
    force: z.array(z.string()).optional(),
    on: optional.describe(FIELD_TEXTS.on),
  }
  const story = { name: name.describe(FIELD_TEXTS.storyName), story: storyShape(kit) }
  // The shape sets no range for wait_seconds, because the handler limits it itself.
  const results = {
    name: optional,
    run_id: optional,
    wait_seconds: z.number().optional().describe(FIELD_TEXTS.wait),
  }
  // The names must match the keys in IMAGE_SERVER, where the approval rule of each tool stands.
  return [
    tool('image_models', words.image_models, {}, answers.image_models),
    tool('image_graph_create', words.image_graph_create, create, answers.image_graph_create),
    tool('image_graph_edit', words.image_graph_edit, { name, graph }, answers.image_graph_edit),
    tool('image_run', words.image_run, run, answers.image_run),
    tool('video_story', words.video_story, story, answers.video_story),
    tool('video_story_get', words.video_story_get, { name }, answers.video_story_get),
    tool('image_pcs', words.image_pcs, {}, answers.image_pcs),
    tool('image_results', words.image_results, results, answers.image_results),
  ]
}

/** Only the outer shape. Writing the graph validates the rest and has better error messages. */
const graphShape = ({ z }: ToolKit) => {
  // The kind is a plain string and params take any values, so an unknown kind gets past this shape
  // and is reported when the graph is written.
  const optional = z.string().optional()
  const params = z.record(z.string(), z.unknown()).optional()
  const node = z.object({ id: z.string(), kind: z.string(), params, model: optional, where: optional })
  const edge = z.object({ from: z.string(), to: z.string(), port: z.string(), type: optional })
  return z
    .object({ title: optional, nodes: z.array(node), edges: z.array(edge).optional() })
    .describe(FIELD_TEXTS.graph)
}
