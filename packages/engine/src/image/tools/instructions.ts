// Instructions about graphs for agents with these tools. Claude Code cuts the instructions of a tool server after 4096
// characters, so the other node kinds are in the answer of image_models.

const lines = (...all: readonly string[]): string => all.join('\n')

/**
 * Goes to every agent and stands first, since a cut at the length limit takes away the end. It
 * explains the basic node kinds, which the answer of image_models leaves out. A new edit kind
 * belongs in the kind docs instead, with at most its name here. The form "pc:<id>" is the same
 * that image_pcs prints for each PC, so both have to change together.
 */
const IMAGE_PART = lines(
  'ImagePelmoria: make and edit pictures with a generation graph. It runs on this PC with the person’s own model keys and shows in the ImagePelmoria panel beside the chat, where they can change and run it too.',
  '- A graph is { title?, nodes, edges }. A node is { id, kind, params, model?, where? }; an edge is { from, to, port, type } with the type image, text or mask. A mask goes only into a mask port.',
  '- input { path }: a PNG, JPEG or WebP file in this conversation’s folder → image.',
  '- prompt { text } → text.',
  '- generate { prompt?, and the model’s params } with a model from image_models; ports prompt (text, several) and image (reference pictures, several, optional: they make it an edit) → image.',
  '- resize { width and/or height, mode: fit | fill | stretch }; port image → image.',
  '- crop { aspect: "16:9" } or { x, y, width, height } in pixels; port image → image.',
  '- output { name, doc? }; port image. Saves a copy under a plain name, and with doc also puts it into that document of the documents panel. The next run replaces the copy, also where an earlier answer shows it: in answers show the files in results.',
  '- image_models also lists the other node kinds with their params and ports, such as mask, cutout, inpaint, composite and text. Read it before you write a graph.',
  '- Places and sizes in the edit kinds are shares of the canvas, 0 to 1.',
  '- where: a generate node runs where its model does. "local" is this PC’s GPU worker: free, nothing leaves the PC, and the first use downloads the weights. "cloud" is every other model. generate, resize, crop, outpaint and remove_bg nodes may say "pc:<id>", another PC of the person’s own account (image_pcs), which runs them with its own keys and approvals; image_run’s on sends all of them there at once.',
  '- Unchanged nodes are reused, so a new run pays only for what changed. Keep node params as they are unless the result should change.',
  '- A run that passes this PC’s spending limits always asks the person first. Local runs cost $0.',
  '- A deliverable is a chain: generate, then composite on a brand background, text, a resize or crop for each size, output. Write words with text nodes: models misspell them.',
  '- Paid edit kinds (inpaint, outpaint, remove_bg) need a cloud model with edits; local models cannot edit.',
)

/**
 * Added only where the video app is installed. The limits of 30 shots and 300 s also stand in the
 * description of video_story and must agree with it. Agents are told to go on waiting because one
 * call of image_results waits at most 590 seconds: a run of 20 minutes needs at least three calls.
 * The note at the end of a run does not replace those calls, as it does not wake the agent.
 */
const VIDEO_PART = lines(
  'VideoPelmoria: the same graphs also make clips, sound and films, with further kinds in image_models.',
  '- A video takes minutes. image_run returns at once and this conversation gets a note when the run ends; image_results with wait_seconds waits for it. The note is for the person and does not wake you: while work is left for you, go on waiting.',
  '- A finished or submitted clip is never paid twice: results are kept, and jobs go on over a restart.',
  '- Credits do not cover video and sound: those models always need the person’s own key.',
  '- Write a film from a script with video_story, not node by node. Begin with stage "storyboard", show the keyframes, and make the film when the person likes them. One story has at most 30 shots and 300 s. The person edits shots in the panel: read the story with video_story_get before you change it.',
  '- A Blender script runs as a program on this PC. The person is asked first and sees it whole. It must not use the network or files outside this folder.',
)

/**
 * Kept apart from the video part because the timeline tools can be missing although the video app
 * is there. The tool names in this text have to match those in declared-tools.ts.
 */
const TIMELINE_PART = lines(
  '- Cut a film on a timeline: a JSON file in .pelmoria/timelines that you write with your file tools (the videopelmoria skill has the format). Test it with video_timeline_check after every edit, look at it with video_timeline_frames, export it with video_timeline_export. Add subtitles with video_timeline_srt, never by hand.',
)

/**
 * Takes the place of the video part. A test looks for its opening words, so a new wording has to
 * change there too. The second line matters when the app is installed during a conversation: the
 * text stays as it was, but the list of models can then show video output.
 */
const NO_VIDEO = lines(
  'VideoPelmoria is not installed on this PC: no video nodes or video models. Asked for a video, say it can be installed on the 앱 screen of the pelmoria app.',
  // A conversation keeps the instructions with which it began.
  '- Look at image_models first: when it lists models with the output "video", the person has installed it since.',
)

/**
 * There are three results: pictures only with the note that video is missing, pictures with video,
 * and both with timelines. With video false the value of timelines has no effect, so false and
 * true give the same text.
 */
export const instructionsFor = ({ video, timelines }: { video: boolean; timelines: boolean }): string =>
  lines(IMAGE_PART, ...(video ? [VIDEO_PART, ...(timelines ? [TIMELINE_PART] : [])] : [NO_VIDEO]))
