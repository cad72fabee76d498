/*
 * Asks a small model for a brief and turns its reply into two short lines and a flag.
 * `writeBriefWithClaude` passes `parseBriefAnswer` along with the prompt, and that parser reports
 * an unusable reply as a value with `ok: false`.
 */
import { fields, type SessionBrief } from '@pelmoria/contract'
import type { OneShotProgram } from '../../agents'
import { cut, firstJsonObject } from '../../core'
import type { JobAnswer } from '../job-answer'
import { askSmallModel } from '../small-model'
import { type BriefInput, briefPrompt } from './brief-prompt'

const BRIEF_TIMEOUT_MS = 90_000
const LINE_MAX = 140

type BriefLines = Pick<SessionBrief, 'done' | 'next' | 'needsMe'>
export type BriefAnswer = JobAnswer<BriefLines>

export interface BriefRun {
  input: BriefInput
  cwd: string
  accountDir: string
}

export const writeBriefWithClaude = (
  { input, cwd, accountDir }: BriefRun,
  program: OneShotProgram,
): Promise<BriefAnswer> =>
  askSmallModel(
    {
      prompt: briefPrompt(input),
      cwd,
      accountDir,
      limitMs: BRIEF_TIMEOUT_MS,
      noTools: 'Writing a brief cannot use tools',
    },
    program,
    parseBriefAnswer,
  )

export const parseBriefAnswer = (answer: string): BriefAnswer => {
  const json = firstJsonObject(answer)
  if (json === undefined) return { ok: false, error: 'no json' }
  const { done: did, next: then, ...parsed } = fields(JSON.parse(json))
  const done = cleanLine(did)
  const next = cleanLine(then)
  // One line is enough for a brief; it fails only when both are empty after cleaning.
  if (!done && !next) return { ok: false, error: 'empty' }
  // Accepts both spellings of the key, but only a real `true`: the string "true" counts as false.
  return { ok: true, done, next, needsMe: parsed.needsMe === true || parsed.needs_me === true }
}

const cleanLine = (value: unknown): string => {
  if (typeof value !== 'string') return ''
  const line = value.replace(/[\p{Cc}\s]+/gu, ' ').trim()
  // Trims again because the cut can end on a space: 139 letters, a space and a "y" are cut to 140
  // characters and trimmed to 139.
  return cut(line, LINE_MAX).trim()
}
