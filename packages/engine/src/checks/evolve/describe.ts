import { existsSync } from 'node:fs'
import path from 'node:path'
import { cut } from '../../core'
import { noLink } from '../../lessons'
import { AGENTS_MD, CLAUDE_MD, isCode } from './file-classes'
import { DIFF_CHARS } from './limits'
import { changeText } from './line-diff'
import type { Proposal } from './proposals'
import { EVOLVE_COPY as COPY } from './texts'

/** Whether writing the file also creates a CLAUDE.md that imports it. */
export const createsClaudeMd = (dir: string, file: string): boolean =>
  file === AGENTS_MD && noLink(dir, CLAUDE_MD) && !existsSync(path.join(dir, CLAUDE_MD))

/** A Markdown code block. Its fence is longer than any in the text. */
const fenced = (text: string): string => {
  const longest = (text.match(/`+/g) ?? []).reduce((most, run) => Math.max(most, run.length), 2)
  const fence = '`'.repeat(longest + 1)
  return `${fence}\n${text}\n${fence}`
}

const describe = (dir: string, project: string, proposal: Proposal, asking: boolean): string => {
  const { draft, input, current, after } = proposal
  const words = asking ? COPY.asking : COPY.applied
  const whole = changeText(current, after)
  const shown = cut(whole, DIFF_CHARS)
  return [
    COPY.heading(project, draft.title, input.file) + (current === null ? words.create : words.edit),
    isCode(input.file) && COPY.runs,
    draft.why,
    COPY.basis(draft.lessons.length),
    createsClaudeMd(dir, input.file) && COPY.alsoClaudeMd(words.verb),
    (asking ? shown : fenced(shown)) + (whole.length > DIFF_CHARS ? `\n${COPY.more(words.rest)}` : ''),
  ]
    .filter(Boolean)
    .join('\n\n')
}

/** The card's summary as plain text. */
export const cardSummary = (dir: string, project: string, proposal: Proposal) =>
  describe(dir, project, proposal, true)

/** A note about a written change, as Markdown. Create it before writing the file, since it shows the difference. */
export const appliedNote = (dir: string, project: string, proposal: Proposal) =>
  describe(dir, project, proposal, false)
