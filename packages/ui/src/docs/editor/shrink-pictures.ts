import type { Node } from '@milkdown/prose/model'
import type { EditorView } from '@milkdown/prose/view'
import { dataUrl, shrinkImage } from '../../attachments'
import { bytesOf } from '../../attachments/save-file'
import { asProgramChange } from './unread-blocks'

/** Pictures are stored inside the document, which may have 1 MB. A single screenshot can be larger. */
const MAX_BYTES = 100_000

const largePictures = (doc: Node): Set<string> => {
  const found = new Set<string>()
  doc.descendants(({ attrs: { src } }) => {
    // The source is base64, which is a third longer than the bytes.
    if (typeof src === 'string' && src.startsWith('data:') && src.length > MAX_BYTES * 1.4) found.add(src)
  })
  return found
}

const shrink = async (view: EditorView, src: string) => {
  const picture = new Blob([bytesOf(src.slice(src.indexOf(',') + 1))])
  const { type, data } = await shrinkImage(picture, MAX_BYTES)
  const { tr } = view.state
  tr.doc.descendants((node, at) => {
    if (node.attrs.src === src) tr.setNodeAttribute(at, 'src', dataUrl({ mediaType: type, data }))
  })
  view.dispatch(asProgramChange(tr))
}

/** Shrinks the pictures that were pasted since the document was opened, so that it can be saved. */
export const shrinkPictures = async (view: EditorView, opened: Node): Promise<void> => {
  const stored = largePictures(opened)
  for (const src of largePictures(view.state.doc))
    if (!stored.has(src)) await shrink(view, src).catch(() => {}) // the page cannot decode it, so it stays as it is
}
