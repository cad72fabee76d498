/*
 * Defines the node that saves the incoming pictures under a chosen name and, if `doc` is given,
 * puts them into a document. Saving comes first and the document second, so the copies remain when
 * the document step fails.
 */
import { relOf, resultPath } from '../../cache/result-path'
import type { MediaValue } from '../../flow/flow-value'
import type { NodeKinds } from '../../flow/node-kind'
import { imagesIn } from '../inputs'
import { needsName, saveNamed } from '../named-outputs'
import { always, first, only } from '../params'
import { imageDocName } from '../plain-name'
import { BASE_COPY } from './texts'

export const OUTPUT_KIND: NodeKinds<'output'> = {
  output: {
    inputs: { image: { type: 'image', multi: true, required: always } },
    output: null,
    where: 'local',
    paid: false,
    cached: false,
    check: (node) =>
      first(only(node.params, ['name', 'doc']), needsName(node), () =>
        node.params.doc === undefined || imageDocName(node.params.doc)
          ? null
          : 'params.doc must be a plain document name (letters, digits, - _ and spaces; .md optional)',
      ),
    run: async (context) => {
      const images = imagesIn(context, 'image')
      const values = await saveNamed(context, images)
      const docName = imageDocName(context.node.params.doc)
      if (docName && values.length > 0) {
        if (!context.doc) throw new Error(BASE_COPY.noDoc)
        // The next run replaces the named copies, so the document gets the stored originals.
        const isStored = ({ path }: MediaValue) => resultPath(context.cwd, relOf(context.cwd, path))
        // A picture that does not come from the stored results is shown by its named copy, found
        // at the same index.
        const shown = images.map((image, at) => (isStored(image) ? image : (values[at] ?? image)))
        await context.doc(docName, shown)
      }
      return { values, costUsd: 0 }
    },
  },
}
