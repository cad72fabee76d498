import { fenced, mentionOf } from './mentions'

/** The data types of drags within the application that insert text into the message box. */
export const FILE_REF_TYPE = 'application/x-pelmoria-file'
export const SNIPPET_TYPE = 'application/x-pelmoria-snippet'

type DragStart = { dataTransfer: DataTransfer | null }

const startDrag = ({ dataTransfer }: DragStart, type: string, value: string, plain: string) => {
  if (!dataTransfer) return
  dataTransfer.setData(type, value)
  dataTransfer.setData('text/plain', plain)
  dataTransfer.effectAllowed = 'copy'
}

export const startFileDrag = (event: DragStart, path: string, folder?: string) =>
  startDrag(event, FILE_REF_TYPE, path, mentionOf(path, folder) ?? path)

export const startSnippetDrag = (event: DragStart, text: string) =>
  startDrag(event, SNIPPET_TYPE, text, fenced(text))
