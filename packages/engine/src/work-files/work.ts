/*
 * Lists and saves the JSON files of each work kind in the folder for that kind. A text is parsed
 * only to check that it is a JSON object; what gets written is the string as it came. A kind from
 * outside has to pass `workKind` first, since the other functions use it to look up the folder.
 */
import path from 'node:path'
import {
  isRecord,
  parseJson,
  type Saved,
  WORK_DIR,
  WORK_KINDS,
  WORK_MAX_BYTES,
  type WorkFile,
  type WorkKind,
} from '@pelmoria/contract'
import { fileName } from './file-name'
import { listTexts } from './read-text'
import { saveText } from './save-text'
import { saveCopy, WORK_COPY } from './texts'

export const workKind = (raw: unknown): WorkKind => {
  const kind = WORK_KINDS.find((known) => known === raw)
  if (!kind) throw new Error(WORK_COPY.kind)
  return kind
}

export const workDir = (cwd: string, kind: WorkKind): string => path.join(cwd, WORK_DIR[kind])

/**
 * Names that a save would trim or refuse, such as ' x.json' or 'aux.json', are left out.
 */
export const listWork = (cwd: string, kind: WorkKind) =>
  listTexts(cwd, workDir(cwd, kind), (name) => fileName(name, 'json') === name, WORK_MAX_BYTES)

/** Stores the text exactly as given. */
export const saveWork = (
  cwd: string,
  kind: WorkKind,
  name: unknown,
  text: unknown,
  base?: number,
): Saved<{ file: WorkFile }> => {
  if (typeof text !== 'string' || !isRecord(parseJson(text))) throw new Error(WORK_COPY.notObject)
  return saveText(
    cwd,
    workDir(cwd, kind),
    fileName(String(name), 'json'),
    text,
    base,
    WORK_MAX_BYTES,
    saveCopy(kind),
  )
}
