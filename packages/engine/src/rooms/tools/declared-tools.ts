/*
 * Decides which room tools may run unasked and builds the texts of their consent cards from the
 * raw tool input. The home folder and the secret check are fixed when the declarations are made,
 * while the working folder comes with each card. The folder named on the save card is the one
 * `getFile` writes to.
 */
import path from 'node:path'
import { plainFileName, plainName } from '@pelmoria/contract'
import { type ServerTools, textField as text, withDetail } from '../../approvals'
import { cut, oneLine } from '../../core'
import { roomAttachCard } from '../files/attached-files'
import { roomFilesCard } from '../files/posted-files'

interface FileRules {
  home: string
  isSecret(path: string): boolean
}

export const roomFilesDir = (home: string): string => path.join(home, 'Downloads', 'pelmoria')

const roomOf = (input: unknown) => cut(plainName(text(input, 'room')), 200)

/**
 * The consent and the card texts of the room tools. `unasked`: "always" stands for every approval mode, "all" only for
 * the mode "all".
 */
export const roomTools = ({ home, isSecret }: FileRules): ServerTools => ({
  room_list: { line: '팀 방 목록 보기', unasked: 'always' },
  // Only an absent or null `files` counts as a plain text post. An empty list is not null, so
  // `files: []` gives "never" although the line then shows no file count.
  room_post: ({ files = null }) => ({
    line: (input) => {
      const count = Array.isArray(files) && files.length > 0 ? `파일 ${files.length}개` : ''
      const room = withDetail(`팀 방에 올리기 · ${roomOf(input)}`, count)
      return `${room} · ${cut(oneLine(text(input, 'body')), 80)}`
    },
    unasked: files === null ? 'all' : 'never',
    // The line above cuts the body to 80, so the full text is given here, trimmed as `postToRoom`
    // trims it.
    more: (input, { cwd }) => [text(input, 'body').trim(), roomFilesCard(input, { cwd, home, isSecret })],
  }),
  room_file_get: {
    line: (input) => `팀 방 파일을 이 PC에 저장 · ${roomOf(input)} · ${plainFileName(text(input, 'name'))}`,
    unasked: 'never',
    readsOthers: true,
    more: () => [`저장할 곳: ${roomFilesDir(home)} (같은 이름이 있으면 새 이름으로)`],
  },
})

/** The tools of a room's AI. */
export const answerTools = ({ isSecret }: Pick<FileRules, 'isSecret'>): ServerTools => ({
  room_attach: {
    unasked: 'never',
    card: (input, { cwd, roomTurnSince: since = null }) => roomAttachCard(input, { cwd, since, isSecret }),
  },
})
