import { DOC_MAX_BYTES, type DocFile, type Saved, type WorkFile } from '@pelmoria/contract'
import { docName } from './file-name'
import { docsDir, listTexts, ownDir, readText } from './read-text'
import { saveText } from './save-text'
import { DOC_SAVE_COPY } from './texts'

const APPEND_TRIES = 3

const asDoc = ({ name, text, updatedAt }: WorkFile): DocFile => ({ name, markdown: text, updatedAt })

const readDoc = (dir: string, name: string): DocFile | undefined => {
  const file = readText(dir, name, DOC_MAX_BYTES)
  return file && asDoc(file)
}

/**
 * Includes names that cannot be saved, since such files can still be read, but not names with a leading space: saving
 * would trim them and write another file.
 */
const isListed = (name: string): boolean => /^[^.].*\.md$/is.test(name) && (docName(name) ?? name) === name

export const listDocs = (cwd: string) => {
  const { files, ...rest } = listTexts(cwd, docsDir(cwd), isListed, DOC_MAX_BYTES)
  return { docs: files.map(asDoc), ...rest }
}

export const saveDoc = (
  cwd: string,
  name: unknown,
  markdown: unknown,
  base?: number,
): Saved<{ doc: DocFile }> => {
  if (typeof markdown !== 'string') throw new Error(DOC_SAVE_COPY.notText)
  const { file, ...outcome } = saveText(
    cwd,
    docsDir(cwd),
    docName(name),
    markdown,
    base,
    DOC_MAX_BYTES,
    DOC_SAVE_COPY,
  )
  return { doc: asDoc(file), ...outcome }
}

/** Adds text at the end of a document, on a line of its own; a missing document is created. */
export const appendDoc = (cwd: string, name: string, text: string): DocFile => {
  const checked = docName(name)
  for (let attempt = 0; attempt < APPEND_TRIES; attempt++) {
    const dir = ownDir(cwd)
    const current = checked && dir ? readDoc(dir, checked) : undefined
    const before = current?.markdown ?? ''
    const gap = before === '' || before.endsWith('\n') ? '' : '\n'
    const { doc, conflict } = saveDoc(cwd, name, before + gap + text, current?.updatedAt)
    if (!conflict) return doc
  }
  throw new Error(DOC_SAVE_COPY.busy)
}
