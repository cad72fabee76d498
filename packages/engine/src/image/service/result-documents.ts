import path from 'node:path'
import { DOC_MAX_BYTES, twoDigits } from '@pelmoria/contract'
import { cut, localDate } from '../../core'
import { appendDoc, ownDir, readText } from '../../work-files'
import { relOf, resultPath } from '../cache/result-path'
import { imageDocName } from '../kinds/plain-name'
import { RESULT_COPY } from './texts'

const MAX_FILES = 20
const DEFAULT_TITLE = 'ImagePelmoria'
const TITLE_MAX = 120

/** The chosen results without duplicates. Throws when there are none or too many, or when one is gone. */
export const checkedFiles = (
  cwd: string,
  given: readonly string[],
  most: number,
): { file: string; path: string }[] => {
  const files = [...new Set(given)]
  if (files.length === 0) throw new Error(RESULT_COPY.noFiles)
  if (files.length > most) throw new Error(RESULT_COPY.tooMany(most))
  return files.map((file) => {
    const found = resultPath(cwd, file)
    if (!found) throw new Error(RESULT_COPY.noFile)
    return { file, path: found }
  })
}

/** Alt text of a result in Markdown. */
export const altOf = (file: string): string => path.posix.basename(file).replace(/[[\]]/g, '')

/** A title without characters that Markdown would read as marks. */
export const plainTitle = (title: string, marks: RegExp): string =>
  cut(
    title
      .replace(/[\r\n]/g, ' ')
      .replace(marks, ' ')
      .trim(),
    TITLE_MAX,
  ).trimEnd()

interface DocEntry {
  doc?: string
  title?: string
  now: number
}

/** Appends pictures to a document of the conversation, under a heading with the time. Returns the document's name. */
export const imagesToDoc = (
  cwd: string,
  files: readonly string[],
  { doc, title = DEFAULT_TITLE, now }: DocEntry,
): string => {
  const name = doc === undefined ? RESULT_COPY.defaultDoc : imageDocName(doc)
  if (!name) throw new Error(RESULT_COPY.badDoc)
  const pictures = checkedFiles(cwd, files, MAX_FILES).map(({ file }) => `![${altOf(file)}](${linkTo(file)})`)
  const heading = `## ${plainTitle(title, /#/g) || DEFAULT_TITLE} · ${stamp(now)}`
  return appendDoc(cwd, name, `\n${heading}\n\n${pictures.join('\n\n')}\n`).name
}

/** `imagesToDoc` for files that a run has just saved. */
export const pathsToDoc = (cwd: string, paths: readonly string[], entry: DocEntry): string =>
  imagesToDoc(
    cwd,
    paths.map((file) => relOf(cwd, file)),
    entry,
  )

/** The run's saved files that the document does not show yet. */
export const missingInDoc = (cwd: string, doc: string, paths: readonly string[]): string[] => {
  const dir = ownDir(cwd)
  const shown = (dir && readText(dir, doc, DOC_MAX_BYTES)?.text) ?? ''
  return paths.filter((file) => !shown.includes(`](${linkTo(relOf(cwd, file))})`))
}

/** A link to a result, relative to the documents' folder. */
const linkTo = (file: string): string => `../image/${file.split('/').map(encodeURIComponent).join('/')}`

/** Local time as 2026-01-05 09:07. */
const stamp = (now: number): string => {
  const date = new Date(now)
  return `${localDate(now)} ${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`
}
