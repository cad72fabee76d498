import { realpathSync, type Stats } from 'node:fs'
import path from 'node:path'
import {
  fields,
  plainFileName,
  plainName,
  ROOM_AI_FILE_EXTS,
  ROOM_FILE_BYTES,
  roomAiFileOk,
  roomFileSize,
} from '@pelmoria/contract'
import { composed, entryStatus } from '../../core'
import { isHidden, pathBelow } from './below'
import { type CheckedFile, fileList, totalSize } from './file-card'

/** Tolerance for file times, which are imprecise on some disks. */
const CLOCK_SLACK_MS = 1000

export const ATTACH_WHY = {
  no_turn: '방 요청의 턴이 아니에요',
  bad_path: '경로가 아니에요',
  dotdot: '경로에 ..가 있어요',
  outside: '이 방의 폴더 밖이에요',
  not_found: '찾지 못했어요',
  link: '심볼릭 링크를 거치거나 경로 글자가 실제와 달라요',
  hardlink: '다른 곳의 파일과 이어진 하드 링크예요',
  folder: '폴더예요',
  not_file: '보통 파일이 아니에요',
  hidden: '숨은 폴더나 숨은 파일(.으로 시작)이에요',
  type: `올릴 수 있는 형식이 아니에요(${ROOM_AI_FILE_EXTS.map((ext) => ext.slice(1)).join(', ')})`,
  secret: '키나 자격 증명 파일이에요',
  too_big: '100MB가 넘어요',
  old: '이번 요청에서 만들거나 고친 파일이 아니에요',
} as const

type AttachWhy = keyof typeof ATTACH_WHY

interface AttachRules {
  /** The conversation's folder. */
  cwd: string
  /** When the turn for the room's request began; null outside such a turn. */
  since: number | null
  isSecret(path: string): boolean
}

/** Checks whether a room's AI may attach a file that it made to its answer. */
export const checkAttachFile = (given: string, rules: AttachRules): CheckedFile<AttachWhy> => {
  const refused = (why: AttachWhy) => ({ ok: false, given, why }) as const
  const { cwd, since } = rules
  if (since === null) return refused('no_turn')
  if (given.trim() === '' || /\p{Cc}/u.test(given)) return refused('bad_path')
  if (given.split(/[/\\]/).includes('..')) return refused('dotdot')
  const place = placeIn(cwd, given)
  if (!place) return refused('outside')
  const stats = entryStatus(place.real)
  if (!stats) return refused('not_found')
  const why = fileProblem(place, stats) ?? contentProblem(place, stats, { ...rules, since })
  return why ? refused(why) : { ok: true, given, ...place, name: path.basename(place.real), size: stats.size }
}

interface Place {
  real: string
  rel: string
}

/** The file's path below the real path of the conversation's folder. */
const placeIn = (cwd: string, given: string): Place | null => {
  try {
    const folder = realpathSync.native(cwd)
    const file = path.resolve(cwd, given)
    const rel = pathBelow(cwd, file) ?? pathBelow(folder, file)
    return rel === null ? null : { rel, real: path.join(folder, rel) }
  } catch {
    return null // The folder does not exist.
  }
}

const fileProblem = ({ real, rel }: Place, stats: Stats): AttachWhy | null => {
  if (stats.isSymbolicLink() || !isRealPath(real)) return 'link'
  if (stats.isDirectory()) return 'folder'
  if (!stats.isFile()) return 'not_file'
  if (stats.nlink > 1) return 'hardlink'
  return isHidden(rel) ? 'hidden' : null
}

/** Whether no part of the path is a link. */
const isRealPath = (file: string): boolean => {
  try {
    return path.relative(composed(realpathSync.native(file)), composed(file)) === ''
  } catch {
    return false // A broken link.
  }
}

const contentProblem = (
  { real }: Place,
  { size, mtimeMs }: Stats,
  { isSecret, since }: AttachRules & { since: number },
): AttachWhy | null => {
  if (!roomAiFileOk(path.basename(real))) return 'type'
  if (isSecret(real)) return 'secret'
  if (size > ROOM_FILE_BYTES) return 'too_big'
  return mtimeMs < since - CLOCK_SLACK_MS ? 'old' : null
}

/** The card text for the files that a room's AI wants to attach. A refused file is listed with the reason. */
export const roomAttachCard = (input: unknown, rules: AttachRules): string => {
  const files = fileList(fields(input).files)?.map((file) => checkAttachFile(file, rules))
  if (!files) return '파일: 1..10개의 경로 목록이 아니라 올리지 않아요'
  return [
    `AI 답 아래에 파일 ${files.length}개를 이 방에 올려요 · 합계 ${totalSize(files)} (서버 보관함에 30일)`,
    ...files.map((file) =>
      file.ok
        ? `· ${plainName(file.rel ?? file.name)} (${roomFileSize(file.size)})`
        : `· ${plainFileName(file.given)} — 올리지 않아요: ${ATTACH_WHY[file.why]}`,
    ),
  ].join('\n')
}
