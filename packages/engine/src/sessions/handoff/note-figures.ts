import { existsSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { HANDOFF_HEADINGS } from './texts'

const PATH_MAX = 200
const NOT_IN_PATHS = /[\s=*?<>|$(){}]/
const EXTENSION = /\.[a-z0-9]{1,6}$/i
const BRANCH = /^(?:feat|fix|chore|hotfix|release|origin|remotes|upstream)\//
const OPEN_MARKERS = ['남음', '막힘', '다음', '대기', '확인 필요']

/** Figures for the log that show how good a handoff note is. */
export const noteStats = (note: string, cwd: string) => {
  const spans = [...note.matchAll(/`([^`\r\n]+)`/g)].map(([, span = '']) => span.trim())
  const paths = [...new Set(spans)].filter(looksLikePath)
  return {
    chars: note.length,
    headings: HANDOFF_HEADINGS.filter((heading) => note.includes(heading)).length,
    pathsListed: paths.length,
    pathsExist: paths.filter((file) => existsSync(path.resolve(cwd, file))).length,
  }
}

const looksLikePath = (span: string): boolean =>
  span.length <= PATH_MAX &&
  !NOT_IN_PATHS.test(span) &&
  (EXTENSION.test(span) || (span.includes('/') && !BRANCH.test(span)))

/** How many lines of the project's status document mark open work; null without that document. */
export const openMarkerLines = (cwd: string): number | null => {
  try {
    const lines = readFileSync(path.join(cwd, 'docs', 'STATUS.md'), 'utf8').split('\n')
    return lines.filter((line) => OPEN_MARKERS.some((marker) => line.includes(marker))).length
  } catch {
    return null
  }
}
