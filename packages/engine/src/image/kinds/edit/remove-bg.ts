/*
 * Has a model remove the background of each picture, with one call per picture. A model that can
 * return transparency is asked for it; another is asked for a green background, and `finishCutOut`
 * is told which of the two to expect. `run` makes the calls in order, adds up their cost and
 * stores what was made, even if a later call fails or the run is stopped.
 */
import { errorText } from '../../../core'
import type { MediaValue } from '../../flow/flow-value'
import type { MediaBytes } from '../../flow/media-bytes'
import type { ModelAdapter, ModelParams } from '../../flow/model-adapter'
import type { NodeKinds } from '../../flow/node-kind'
import type { NodeResult, RunContext } from '../../flow/run-context'
import { fewerMade } from '../base/texts'
import { imagesIn } from '../inputs'
import { first, str } from '../params'
import { MODEL_EDIT } from './edit-kind'
import { shapeParams } from './edit-model'
import { estimateShaped, modelFault, modelOf } from './edit-model-node'

const OWN = ['prompt']

const CUT_PROMPT =
  'Remove the background completely. Keep the main subject exactly as it is — the same shape, position, size, colours and details — and leave nothing else.'
const TRANSPARENT = ' Transparent background.'
const GREEN_SCREEN = ' Put it on a flat, pure green (#00FF00) background with no shadow, for chroma keying.'

/**
 * The flag alone is not enough: the request sets `background` to "transparent", so the model must
 * also list that value.
 */
const makesTransparent = ({ transparent, params }: ModelAdapter): boolean =>
  transparent === true &&
  params.background?.type === 'enum' &&
  params.background.values.includes('transparent')

/**
 * Sets `n` just for models that have this parameter.
 */
const askForOne = ({ params }: ModelAdapter): ModelParams => (params.n ? { n: 1 } : {})

/** Calls the model once. The answer can lack a picture. */
const removeBackground = async (
  context: RunContext,
  image: MediaValue,
): Promise<{ cutOut?: MediaBytes; costUsd: number }> => {
  const { node, pixels, signal } = context
  const { model, params } = modelOf(context, OWN)
  const onGreen = !makesTransparent(model)
  // `size` is all that comes back besides the picture. It picks the model's shape here and goes to
  // `finishCutOut` later.
  const { picture, ...size } = await pixels.run('pictureToSend', { image }, signal)
  const shaped = shapeParams(model, { ...params, ...askForOne(model) }, node.params, size.width, size.height)
  // Blank words stay an empty string, so nothing is appended to the prompt below.
  const words = str(node.params.prompt).trim()
  const { images, costUsd } = await context.call(model, {
    prompt: `${CUT_PROMPT}${onGreen ? GREEN_SCREEN : TRANSPARENT}${words && `\n\n${words}`}`,
    images: [picture],
    params: onGreen ? shaped : { ...shaped, background: 'transparent' },
  })
  // Further pictures in the answer are ignored. Without any, `cutOut` is undefined but the cost is
  // still returned.
  const [answer] = images
  // `finishCutOut` is not aborted with the run: the picture is paid for, so a stopped run stores it, too.
  return { costUsd, cutOut: answer && (await pixels.run('finishCutOut', { answer, size, onGreen })) }
}

const run = async (context: RunContext): Promise<NodeResult> => {
  const images = imagesIn(context, 'image')
  const made: MediaBytes[] = []
  let costUsd = 0
  let note: string | undefined
  for (const image of images) {
    try {
      const one = await removeBackground(context, image)
      costUsd += one.costUsd
      if (one.cutOut) made.push(one.cutOut)
    } catch (error) {
      if (made.length === 0) throw error
      // Keep the finished pictures, which are paid for.
      if (!context.signal.aborted) note = errorText(error)
      break
    }
  }
  const values = await context.keep(made)
  // Three inputs and one stored picture give a message; equal numbers give none, and the field is
  // then left out.
  const partial = values.length < images.length ? fewerMade(images.length, values.length) : undefined
  return { values, costUsd, ...(partial && { partial }), ...(note && { note }) }
}

/** Removes the background of pictures with a model. */
export const REMOVE_BG_KIND: NodeKinds<'remove_bg'> = {
  remove_bg: {
    ...MODEL_EDIT,
    portable: true,
    check: (node, models) =>
      first(
        () => modelFault(node, models, OWN),
        () => (node.params.n === undefined ? null : 'remove_bg makes one image per input: no n'),
      ),
    // Each picture is priced as a call of its own with one image and one result, and at least one
    // is assumed.
    estimate: (node, model, inputImages) =>
      Math.max(1, inputImages) * estimateShaped(model, node, OWN, 1, askForOne(model)),
    run,
  },
}
