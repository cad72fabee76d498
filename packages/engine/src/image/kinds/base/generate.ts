import type { FlowNode } from '@pelmoria/contract'
import type { ModelAdapter, ModelParams } from '../../flow/model-adapter'
import type { NodeKinds } from '../../flow/node-kind'
import { checkParams } from '../../models/check-params'
import { imagesIn, readBytes, textIn } from '../inputs'
import { never, str } from '../params'
import { fewerMade, tooManyPictures } from './texts'

const modelParams = ({ params }: FlowNode, model: ModelAdapter): ModelParams | string =>
  checkParams(model.params, params, ['prompt'])

const emptyPicture = { mediaType: 'image/png', data: new Uint8Array() }

export const GENERATE_KIND: NodeKinds<'generate'> = {
  generate: {
    kind: 'generate',
    portable: true,
    inputs: {
      prompt: { type: 'text', multi: true, required: ({ params }) => str(params.prompt).trim() === '' },
      image: { type: 'image', multi: true, required: never },
    },
    output: 'image',
    where: 'cloud',
    paid: true,
    cached: true,
    check: (node, models) => {
      const model = models.find(({ id }) => id === node.model)
      const params = model ? modelParams(node, model) : 'model is required'
      return typeof params === 'string' ? params : null
    },
    estimate: (node, model, inputImages) => {
      const params = modelParams(node, model)
      if (typeof params === 'string') return 0
      return model.estimate({ prompt: '', images: Array(inputImages).fill(emptyPicture), params })
    },
    run: async (context) => {
      const { node, model } = context
      const params = model ? modelParams(node, model) : 'model is required'
      if (!model || typeof params === 'string') throw new Error(params as string)
      const pictures = imagesIn(context, 'image')
      if (pictures.length > model.maxInputImages) {
        throw new Error(tooManyPictures(model.id, model.maxInputImages))
      }
      const prompt = [...textIn(context, 'prompt'), str(node.params.prompt)]
        .filter((text) => text.trim() !== '')
        .join('\n\n')
      const images = await Promise.all(pictures.map(readBytes))
      const made = await context.call(model, { prompt, images, params })
      const values = await context.keep(made.images)
      const asked = Number(params.n ?? 1)
      const partial = values.length < asked ? fewerMade(asked, values.length) : undefined
      return { values, costUsd: made.costUsd, ...(partial && { partial }) }
    },
  },
}
