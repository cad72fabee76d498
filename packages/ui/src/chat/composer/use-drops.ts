import { type DragEvent, useEffect, useState } from 'react'
import { isVideo } from '../../attachments'
import { FILE_REF_TYPE, SNIPPET_TYPE } from './drags'
import { fenced, mention, mentionOf, relativeIn } from './mentions'

export interface DropPlaces {
  /** The conversation's folder. Files from there, except videos, are mentioned in the text instead of attached. */
  folder?: string
  /** Returns the path of a file on this PC. */
  pathOf?: (file: File) => Promise<string | null>
}

interface DropTarget extends DropPlaces {
  onFiles: (files: File[]) => void
  /** Inserts text into the message. A block gets lines of its own. */
  onWords: (words: string, block?: boolean) => void
}

const kindOf = ({ types }: DataTransfer) => {
  if (types.includes(SNIPPET_TYPE) || types.includes(FILE_REF_TYPE)) return 'words'
  return types.includes('Files') ? 'attach' : null
}

/** For each dropped or pasted file, whether it is a folder. The browser tells this only during the event. */
export const foldersAmong = ({ items }: DataTransfer): boolean[] =>
  [...items]
    .filter(({ kind }) => kind === 'file')
    .map((item) => item.webkitGetAsEntry()?.isDirectory === true)

/**
 * Accepts files and pieces of text that are dropped on the message box, and refuses files in the rest of the window.
 */
export const useDrops = ({ folder, pathOf, onFiles, onWords }: DropTarget) => {
  const [dragging, setDragging] = useState<'words' | 'attach' | null>(null)
  useEffect(refuseStrayFiles, [])

  const handleDragOver = (event: DragEvent) => {
    const kind = kindOf(event.dataTransfer)
    if (!kind) return
    event.preventDefault()
    event.dataTransfer.dropEffect = 'copy'
    setDragging(kind)
  }
  const handleDragLeave = ({ currentTarget, relatedTarget }: DragEvent) => {
    if (!currentTarget.contains(relatedTarget as Node | null)) setDragging(null)
  }
  const handleDrop = (event: DragEvent) => {
    const { dataTransfer } = event
    if (!kindOf(dataTransfer)) return
    event.preventDefault()
    setDragging(null)
    const snippet = dataTransfer.getData(SNIPPET_TYPE)
    const named = mentionOf(dataTransfer.getData(FILE_REF_TYPE), folder)
    if (snippet) onWords(fenced(snippet), true)
    else if (named) onWords(named)
    else void dropFiles([...dataTransfer.files], foldersAmong(dataTransfer))
  }

  /** Mentions folders, and files inside the conversation's folder, in the text. Attaches videos and all other files. */
  const dropFiles = async (files: File[], folders: boolean[]) => {
    const names = await Promise.all(files.map((file, index) => mentionFor(file, folders[index])))
    const mentions = names.filter((name) => name !== null)
    if (mentions.length > 0) onWords(mentions.join(' '))
    onFiles(files.filter((_, index) => names[index] === null))
  }
  /** The text that mentions the file; null if the file is attached instead. */
  const mentionFor = async (file: File, isFolder = false): Promise<string | null> => {
    if (!(folder || isFolder) || isVideo(file)) return null
    const path = await pathOf?.(file).catch(() => null)
    if (!path) return null
    if (isFolder) return mentionOf(path, folder) // a folder cannot be attached
    return mention((folder && relativeIn(folder, path)) ?? '')
  }

  return {
    dragging,
    dropProps: { onDragOver: handleDragOver, onDragLeave: handleDragLeave, onDrop: handleDrop },
    /** Mentions pasted folders in the text, as for dropped ones. */
    mentionFolders: (folders: File[]) =>
      dropFiles(
        folders,
        folders.map(() => true),
      ),
  }
}

/** Refuses files that are dropped anywhere else. The browser would open them in place of the application. */
export const refuseStrayFiles = () => {
  const refuse = (event: globalThis.DragEvent) => {
    if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return
    event.preventDefault()
    event.dataTransfer.dropEffect = 'none'
  }
  window.addEventListener('dragover', refuse)
  window.addEventListener('drop', refuse)
  return () => {
    window.removeEventListener('dragover', refuse)
    window.removeEventListener('drop', refuse)
  }
}
