import type { MediaValue } from '../../flow/flow-value'
import type { NodeKinds } from '../../flow/node-kind'
import { mediaExt } from '../../media/media-types'
import { imagesIn, readBytes } from '../inputs'
import { always, first, only } from '../params'
import { imageDocName, plainName } from '../plain-name'
import { BASE_COPY } from './texts'

const NAME_MAX = 60

export const OUTPUT_KIND: NodeKinds<'output'> = {
  output: {
    kind: 'output',
    inputs: { image: { type: 'image', multi: true, required: always } },
    output: null,
    where: 'local',
    paid: false,
    cached: false,
    check: ({ params }) =>
      first(
        only(params, ['name', 'doc']),
        () =>
          plainName(params.name, NAME_MAX) ? null : 'params.name (plain letters, digits, - _) is required',
        () =>
          params.doc === undefined || imageDocName(params.doc)
            ? null
            : 'params.doc must be a plain document name (letters, digits, - _ and spaces; .md optional)',
      ),
    run: async (context) => {
      const { name, doc } = context.node.params
      const pictures = imagesIn(context, 'image')
      const values: MediaValue[] = []
      for (const [i, picture] of pictures.entries()) {
        const number = pictures.length > 1 ? `-${i + 1}` : ''
        const file = `${plainName(name, NAME_MAX)}${number}.${mediaExt(picture.mediaType)}`
        values.push(await context.save(file, await readBytes(picture)))
      }
      const docName = imageDocName(doc)
      if (docName && values.length > 0) {
        if (!context.doc) throw new Error(BASE_COPY.noDoc)
        await context.doc(docName, values)
      }
      return { values, costUsd: 0 }
    },
  },
}
