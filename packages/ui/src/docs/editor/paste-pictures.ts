import type { EditorView } from '@milkdown/prose/view'
import { dataUrl, isSendableImage, pastedFiles, readBase64 } from '../../attachments'

const insertPictures = async (view: EditorView, files: File[]) => {
  for (const file of files) {
    const src = dataUrl({ mediaType: file.type, data: await readBase64(file) })
    const picture = view.state.schema.nodes.image?.create({ src })
    if (picture && !view.isDestroyed)
      view.dispatch(view.state.tr.replaceSelectionWith(picture, false).scrollIntoView())
  }
}

/**
 * Inserts the copied picture itself. The editor alone would insert the web address that browsers copy with it, and it
 * never loads pictures from the web.
 */
export const pastePictures = (view: EditorView, { clipboardData }: ClipboardEvent): boolean => {
  const pictures = clipboardData ? pastedFiles(clipboardData).filter(isSendableImage) : []
  insertPictures(view, pictures).catch(() => {}) // the file was removed meanwhile
  return pictures.length > 0
}
