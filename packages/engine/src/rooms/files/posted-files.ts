import { realpathSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { fields, plainName, ROOM_FILE_BYTES, roomFileSize } from '@pelmoria/contract'
import { cut, documentFolders } from '../../core'
import { isHidden, pathBelow } from './below'
import { type CheckedFile, fileList, totalSize } from './file-card'

export const ROOM_FILE_WHY = {
  not_absolute: '이 PC의 절대 경로가 아니에요',
  not_found: '찾지 못했어요',
  folder: '폴더예요 · zip으로 묶어서 그 파일을 보내 주세요',
  not_file: '보통 파일이 아니에요',
  too_big: '100MB가 넘어요 · 100MB 이하로 나눠 묶어 주세요',
  outside: '보낼 수 있는 폴더(이 대화의 폴더, 임시 폴더, 다운로드·바탕화면·문서) 밖이에요',
  hidden: '숨은 폴더나 숨은 파일(.으로 시작)이에요',
  secret: '키나 자격 증명 파일이에요',
} as const

interface PostRules {
  /** The conversation's folder. */
  cwd: string
  home: string
  isSecret(path: string): boolean
}

/** The real paths of the folders from which files may be posted. */
const roomFileRoots = ({ cwd, home }: PostRules): string[] =>
  [cwd, tmpdir(), ...documentFolders(home, process.env.OneDrive)].flatMap((folder) => {
    try {
      return realpathSync.native(folder)
    } catch {
      return [] // This PC has no such folder.
    }
  })

/** Checks whether an agent may post a file of this PC to a team room. */
export const checkRoomFile = (given: string, rules: PostRules): CheckedFile<keyof typeof ROOM_FILE_WHY> => {
  const refused = (why: keyof typeof ROOM_FILE_WHY) => ({ ok: false, given, why }) as const
  if (!path.isAbsolute(given)) return refused('not_absolute')
  const found = resolveFile(given)
  if (!found) return refused('not_found')
  const { real, stats } = found
  if (stats.isDirectory()) return refused('folder')
  if (!stats.isFile()) return refused('not_file')
  if (stats.size > ROOM_FILE_BYTES) return refused('too_big')
  const relativePaths = roomFileRoots(rules).flatMap((root) => pathBelow(root, real) ?? [])
  if (relativePaths.length === 0) return refused('outside')
  if (relativePaths.some(isHidden)) return refused('hidden')
  if (rules.isSecret(given) || rules.isSecret(real)) return refused('secret')
  return { ok: true, given, real, name: path.basename(real), size: stats.size }
}

const resolveFile = (given: string) => {
  try {
    const real = realpathSync.native(given)
    return { real, stats: statSync(real) }
  } catch {
    return null
  }
}

/** The text of a card with the files of a post, or why a file may not be posted. Null for a post without files. */
export const roomFilesCard = (input: unknown, rules: PostRules): string | null => {
  const { files: named = null } = fields(input)
  if (named === null) return null
  const files = fileList(named)?.map((file) => checkRoomFile(file, rules))
  if (!files) return `파일: ${cut(JSON.stringify(named), 400)} — 목록 모양이 아니라 보내지 않아요`
  return [
    `파일 ${files.length}개 · 합계 ${totalSize(files)} (이 PC에서 방의 서버 보관함으로 올라가 30일 보관돼요)`,
    ...files.map((file) =>
      file.ok
        ? `· ${plainName(file.name)} (${roomFileSize(file.size)}) — ${plainName(file.real)}`
        : `· ${plainName(file.given)} — 보내지 않아요: ${ROOM_FILE_WHY[file.why]}`,
    ),
  ].join('\n')
}
