// The node kinds that make a clip with a cloud model.
import { stat } from 'node:fs/promises'
import type { VIDEO_MODEL_KINDS } from '@pelmoria/contract'
import type { NodeInputs } from '../../flow/flow-value'
import type { MediaBytes } from '../../flow/media-bytes'
import type { ModelAdapter, VideoMode } from '../../flow/model-adapter'
import type { InputPort, KindDefinition, NodeKinds } from '../../flow/node-kind'
import type { RunContext } from '../../flow/run-context'
import { mp4Seconds } from '../../media/mp4-seconds'
import { filesIn, imagesIn, promptOf, readBytes } from '../inputs'
import { modeFault, modelParams, needModelParams, needsPrompt, promptPort } from '../model-node'
import { always, never } from '../params'
import { MODEL_NODE_COPY } from './texts'

type VideoModelKind = (typeof VIDEO_MODEL_KINDS)[number]

/** Which kind of node uses which mode of a video model. */
export const VIDEO_MODE_KINDS: Readonly<Record<VideoMode, VideoModelKind>> = {
  text: 'text_to_video',
  image: 'image_to_video',
  extend: 'video_extend',
  edit: 'video_edit',
  foley: 'foley',
}

/**
 * Applies to each mode that sends a clip, not just to extending. A file of exactly 41,943,040
 * bytes still passes.
 */
const EXTEND_MAX_BYTES = 40 * 1024 * 1024
const PROMPT_MAX = 32_000
const MISSING = 'model is required (a video model, image_models)'

/** Modes that send a clip to the model. */
const TAKES_VIDEO: readonly VideoMode[] = ['extend', 'edit', 'foley']
/**
 * These modes work without words: their prompt port is never required, and `run` accepts an empty
 * prompt.
 */
const PROMPTLESS: readonly VideoMode[] = ['extend', 'foley']

const imagePort = (required: InputPort['required']): InputPort => ({ type: 'image', multi: true, required })
const clip: InputPort = { type: 'video', multi: false, required: always }

/** The length of the clip that is sent. Fragmented files state 0 instead of their length. */
const clipSeconds = async (inputs: NodeInputs = {}): Promise<{ inputSeconds?: number }> => {
  const [sent] = filesIn({ inputs }, 'video', 'video')
  const seconds = sent && (await mp4Seconds(sent.path))
  // A length of 0 or a missing clip leaves the key out altogether, so the model's code sees an
  // unknown length rather than a clip of zero seconds.
  return seconds ? { inputSeconds: seconds } : {}
}

const imagesFor = (context: RunContext, model: ModelAdapter, mode: VideoMode): Promise<MediaBytes[]> => {
  const pictures = imagesIn(context, 'image')
  const most = model.maxInputImages
  // Counts before reading, so too many pictures fail without loading any of them.
  if (pictures.length > most) {
    const frames = most > 1 ? '첫 장면·끝 장면' : '첫 장면'
    throw new Error(MODEL_NODE_COPY.tooManyImages(model.id, most, mode === 'edit' ? '참고 이미지' : frames))
  }
  // `Promise.all` keeps the order of the inputs, which matters where the first picture is the
  // opening frame and the second the closing one.
  return Promise.all(pictures.map(readBytes))
}

const clipFor = async (context: RunContext): Promise<MediaBytes> => {
  const [sent] = filesIn(context, 'video', 'video')
  if (!sent) throw new Error(MODEL_NODE_COPY.noVideo)
  // The size comes from the file system, so a clip that is too big is refused before it is loaded
  // into memory.
  if ((await stat(sent.path)).size > EXTEND_MAX_BYTES) throw new Error(MODEL_NODE_COPY.videoTooBig)
  return readBytes(sent)
}

const videoModel = (mode: VideoMode, inputs: Record<string, InputPort> = {}): KindDefinition => ({
  portable: true,
  modelOutput: 'video',
  inputs: { prompt: promptPort(PROMPTLESS.includes(mode) ? never : needsPrompt), ...inputs },
  output: 'video',
  where: 'cloud',
  paid: true,
  cached: true,
  check: (node, models) =>
    modeFault(node, models, {
      mode,
      kinds: VIDEO_MODE_KINDS,
      // Undefined for a model without a video part, which makes `modeFault` answer with MISSING.
      modesOf: ({ video }) => video?.modes,
      modelMissing: MISSING,
      promptMax: PROMPT_MAX,
      promptTooLong: 'prompt is too long',
    }),
  estimate: async (node, model, _, inputs) => {
    const params = modelParams(node, model)
    // Faulty parameters are priced at 0 instead of throwing; `check` is what reports them.
    if (typeof params === 'string' || !model.video) return 0
    return model.video.estimate(params, mode, TAKES_VIDEO.includes(mode) ? await clipSeconds(inputs) : {})
  },
  run: async (context) => {
    const { node, model } = context
    if (!model) throw new Error(MISSING)
    const params = needModelParams(node, model)
    const prompt = promptOf(context)
    // Tested at run time because connected texts can turn out blank; `check` sees just the node's
    // own parameters.
    if (prompt === '' && !PROMPTLESS.includes(mode)) throw new Error(MODEL_NODE_COPY.noPrompt)
    const pictures = await imagesFor(context, model, mode)
    // The spread adds nothing when its condition is false, so the request of a text or image node
    // has no `video` key at all.
    return context.video(model, {
      mode,
      prompt,
      images: pictures,
      params,
      ...(TAKES_VIDEO.includes(mode) && {
        video: await clipFor(context),
        ...(await clipSeconds(context.inputs)),
      }),
    })
  },
})

/**
 * Editing takes pictures as optional references, while image_to_video requires its image port.
 */
export const VIDEO_MODEL_NODE_KINDS: NodeKinds<VideoModelKind> = {
  text_to_video: videoModel('text'),
  image_to_video: videoModel('image', { image: imagePort(always) }),
  video_extend: videoModel('extend', { video: clip }),
  video_edit: videoModel('edit', { image: imagePort(never), video: clip }),
  foley: videoModel('foley', { video: clip }),
}
