/*
 * Holds the words that agents read about the image tools: what each tool does, what its fields
 * mean and what its answers and errors say. The first two groups are fixed texts for the tool
 * server and its schemas. The third is mostly functions that fill in names, counts and prices,
 * used by the handlers and the run report. Agents act on these words, so a limit or tool name in
 * them has to agree with the code.
 */
import type { FlowRun } from '@pelmoria/contract'
import { runPrice } from '../service/texts'

/**
 * The keys are the tool names, and image-tools.ts picks each text by its key. The edit kinds are
 * listed in two of these texts, so a new kind has to be added to both.
 */
export const TOOL_TEXTS = {
  image_models:
    'List the models that this PC can call (id, params with their allowed values and defaults, estimated USD per image, or per clip for output "video" models with their price source, which video nodes a video model takes, whether the provider’s key is set) and the node kinds that a graph may use beside the basic ones (mask, cutout, inpaint, outpaint, remove_bg, composite, text, adjust, upscale) with their ports and params.',
  image_graph_create:
    'Create a new graph file (a plain name, no path). Fails if the name exists. Returns the estimated cost of running it. Kinds: input, prompt, generate, resize, crop, output and the editing kinds (mask, cutout, inpaint, outpaint, remove_bg, composite, text, adjust, upscale — see image_models).',
  image_graph_edit:
    'Replace an existing graph with a whole new version (write every node and edge). Unchanged nodes keep their cached results.',
  image_run:
    'Run a graph. Returns a run id at once; use image_results with wait_seconds to get the results. force: node ids to make again even if cached (a new variation).',
  video_story:
    'Write a film’s story as its graph: character and location cards once, then the shot list. Each shot becomes shot → storyboard keyframe (keyframe model, with the cards’ reference images) → clip (image_to_video, or text_to_video without a keyframe model) → concat in order → video_output. Creates the graph, or replaces the same story graph: unchanged shots keep their cached keyframes and clips. Answers with the estimate. At most 30 shots and 300 s.',
  video_story_get:
    'A story graph’s story as it is now (cards, shots in film order, models) — the person may have edited shots in the panel.',
  image_pcs:
    'The person’s other PCs (same pelmoria account) that can run nodes with their own keys, for example a home PC with an NVIDIA GPU. Use an id as where "pc:{id}" of a node or as image_run’s on.',
  image_results:
    'A run’s state, per-node cost and errors, result file paths, and small previews you can look at. Without run_id: the newest run of the graph (or of any graph).',
}

/**
 * Shared by the graph tools and the story schema. Defaults named here, such as the film name
 * story, are only told to the agent: the schemas do not fill them in.
 */
export const FIELD_TEXTS = {
  newName: 'Plain name, e.g. ad-3-variants',
  graph: 'The whole graph',
  on: 'Another PC of the person (an id from image_pcs): its generate, resize, crop, outpaint and remove_bg nodes run there',
  wait: 'Wait up to this long for a running run to end (0–600)',
  storyName: 'Plain graph name, e.g. cafe-film',
  story: 'The story; the preset values are listed in image_models (the shot kind)',
  style: 'The whole film’s look (palette, era, film stock…), added to every shot',
  stage: 'storyboard: keyframes only (cheap), saved as <output>-storyboard; video (default): the film',
  keyframe: 'The image model of the keyframes; left out means text_to_video per shot',
  videoModel: 'The video model; its length param is set per shot',
  output: 'The name of the saved film, by default story',
  description: 'Short and visual: face, hair, build, clothes / place, time, set dressing',
  refs: 'Up to 4 reference images (paths in this conversation’s folder)',
  shotId: 'A stable id, by default the scene and shot numbers joined by "-"',
  duration: 'Whole seconds',
  characters: 'Card ids',
  location: 'A location card id',
  lens: 'mm',
  camera: 'Extra camera words',
}

/**
 * The test of a PC without the app matches the beginning of this sentence and the list of kinds
 * after it.
 */
const NOT_INSTALLED =
  'VideoPelmoria is not installed on this PC, so video nodes cannot be used — tell the person it can be installed on the 앱 screen (앱 › VideoPelmoria).'

/**
 * Several of these are parts of a longer answer that the handlers join, so spaces at their ends
 * matter.
 */
export const RESULT_TEXTS = {
  // Without kinds it gives the plain sentence, as for a story. With trim and concat it ends in
  // "(trim, concat)".
  notInstalled: (kinds: readonly string[] = []) =>
    kinds.length > 0 ? `${NOT_INSTALLED} (${kinds.join(', ')})` : NOT_INSTALLED,
  // The number of calls counts the paid nodes of the plan. A test compares this sentence word for
  // word.
  saved: (name: string, file: string, calls: number, usd: number) =>
    `Saved graph "${name}" (${file}). A run now would call models ${calls} time(s), estimated ${runPrice(usd)}.`,
  // Starts with a space because it is put right behind the saved text.
  missingKeys: (providers: readonly string[]) =>
    ` Missing keys: ${providers.join(', ')} — ask the person to add them in 앱 › ImagePelmoria before running.`,
  // The heading names the basic kinds, which the instructions explain already.
  kinds: (kinds: readonly string[]) =>
    [
      'Node kinds besides input, prompt, generate, resize, crop, output:',
      ...kinds.map((kind) => `- ${kind}`),
    ].join('\n'),

  invalidStory: (why: string) => `invalid story: ${why}`,
  // Becomes the reason inside invalidStory. The 120 and 400 are written out here and have to
  // follow NODES_MAX and EDGES_MAX in the handlers.
  storyTooBig: (nodes: number, edges: number) =>
    `it needs ${nodes} nodes and ${edges} edges; a graph holds 120 and 400 — use fewer cards per shot or fewer reference images, or split the film into parts (one story each)`,
  // Tells the agent to take another name, since a graph without shots is not replaced by a story.
  noStory: (name: string) => `a graph named "${name}" exists and is not a story — use another name`,
  storyMissing: (name: string) => `no story graph named "${name}"`,
  // The seconds are the sum of the shot lengths in the compiled graph.
  shots: (shots: number, seconds: number) => `${shots} shot(s), ${seconds} s as written.`,

  // Ends with a space, as one of the two waiting texts follows on the same line.
  started: (id: string, graph: string, usd: number) =>
    `Started run ${id} of "${graph}" (estimated ${runPrice(usd)}). `,
  waitForResults: 'Call image_results with run_id and wait_seconds.',
  waitForVideo:
    'It has video nodes: they take minutes; this conversation gets a note when the run ends. Meanwhile you may call image_results with run_id and wait_seconds (up to 600, again if still running).',

  noPcs: 'No other PCs of this account (or not signed in to pelmoria): everything runs on this PC.',
  // Passed straight to map, so it must go on taking a single argument. It shows the id in both
  // forms: with "pc:" for a node and bare for image_run.
  pc: ({ id, name, online }: { id: string; name: string; online: boolean }) =>
    `- ${name}: id ${id} (${online ? 'on' : 'off'}) — where "pc:${id}" or image_run on "${id}"`,

  noRuns: 'no runs yet',
  noRun: (id: string) => `no run ${id}`,
  // The part about clips appears only when clipsUsd is above zero. It tells the agent that the
  // cost so far is not final and that running the same nodes again waits for those clips.
  run: ({ id, graph, status, costUsd, estimateUsd, clipsUsd }: FlowRun) =>
    `run ${id} of "${graph}": ${status} · cost ${runPrice(costUsd)} (estimated ${runPrice(estimateUsd)})${
      clipsUsd
        ? ` · its clips are still being made and may cost up to ${runPrice(clipsUsd)} more; running the unchanged nodes again waits for them`
        : ''
    }`,
  // Stands in the report where a video file is there but no thumbnail could be had.
  noPoster: (file: string) => `(no poster of ${file}: this PC has no ffmpeg)`,
  // Added only when there are more results than previews: 6 of 8 gives "(previews of the last 6 of
  // 8 results)".
  lastOf: (shown: number, all: number) => `(previews of the last ${shown} of ${all} results)`,
}
