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

/** Inserts the copied picture itself. Browsers also copy its web address, which the editor would use but not load. */
export const pastePictures = (view: EditorView, { clipboardData }: ClipboardEvent): boolean => {
  const pictures = clipboardData ? pastedFiles(clipboardData).filter(isSendableImage) : []
  insertPictures(view, pictures).catch(() => {}) // the file was removed meanwhile
  return pictures.length > 0
}
