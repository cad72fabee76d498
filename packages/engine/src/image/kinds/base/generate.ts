/*
 * Defines the node that asks a paid model for pictures. `check` and `estimate` turn the node's
 * parameters into model parameters without a paid request. `run` repeats that step, reads the
 * connected pictures, sends one request and keeps the answer. The cost and a remark about missing
 * pictures go back with the values.
 */
import type { NodeKinds } from '../../flow/node-kind'
import { imagesIn, promptOf, readBytes } from '../inputs'
import { requestedCount } from '../makes'
import { modelParams, needModelParams, needsPrompt, promptPort } from '../model-node'
import { never } from '../params'
import { fewerMade, tooManyPictures } from './texts'

/**
 * An estimate knows just the number of pictures, so this item without bytes stands in for each of
 * them.
 */
const emptyPicture = { mediaType: 'image/png', data: new Uint8Array() }

export const GENERATE_KIND: NodeKinds<'generate'> = {
  generate: {
    portable: true,
    inputs: {
      prompt: promptPort(needsPrompt),
      image: { type: 'image', multi: true, required: never },
    },
    output: 'image',
    where: 'cloud',
    paid: true,
    cached: true,
    makes: requestedCount,
    check: (node, models) => {
      const model = models.find(({ id }) => id === node.model)
      const params = model ? modelParams(node, model) : 'model is required'
      return typeof params === 'string' ? params : null
    },
    estimate: (node, model, inputImages) => {
      const params = modelParams(node, model)
      // Faulty parameters come back as a string and are priced at 0; reporting them is left to
      // `check`.
      if (typeof params === 'string') return 0
      return model.estimate({ prompt: '', images: Array(inputImages).fill(emptyPicture), params })
    },
    run: async (context) => {
      const { node, model } = context
      if (!model) throw new Error('model is required')
      const params = needModelParams(node, model)
      const pictures = imagesIn(context, 'image')
      // Tested before the pictures are read and before the paid call is made.
      if (pictures.length > model.maxInputImages) {
        throw new Error(tooManyPictures(model.id, model.maxInputImages))
      }
      const images = await Promise.all(pictures.map(readBytes))
      const made = await context.call(model, { prompt: promptOf(context), images, params })
      const values = await context.keep(made.images)
      const wanted = requestedCount(node)
      const partial = values.length < wanted ? fewerMade(wanted, values.length) : undefined
      return { values, costUsd: made.costUsd, ...(partial && { partial }) }
    },
  },
}
