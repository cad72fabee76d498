import { desktopAsk } from '../cards/desktop-ask'
import type { ToolVerdict } from './classify'
import type { PermissionDeps } from './permission-deps'
import { REFUSALS } from './permission-texts'
import { TERMINAL_TYPE } from './terminal-typing'
import { textField } from './tool-input'

export const DESKTOP_TOOL = 'mcp__pelmoria-desktop__'
const BROWSER_NAVIGATE = 'mcp__pelmoria-browser__browser_navigate'

/** What the person is asked about a tool call. */
interface ConsentQuestion {
  summary: string
  /**
   * What consent to the call covers from then on, given the input to which the person agreed: a class of
   * commands, a web site, desktop applications.
   */
  covers(input: unknown): string[]
  /** Asked even where earlier consent covers it. */
  everyTime?: boolean
  /** Whether the call would still act where the question says, however long the person took. */
  holds?(): Promise<boolean>
  /** Called with the input of a call that is about to run. */
  allowed?(input: unknown): void
}

/** Words the question; a text is the reason why the call cannot be made at all. */
export const consentQuestion = (
  key: string,
  tool: string,
  input: unknown,
  classify: (input: unknown) => ToolVerdict,
  deps: PermissionDeps,
): ConsentQuestion | Promise<ConsentQuestion | string> => {
  const action = deps.ownTools.find(tool, input)?.onSite
  if (action) return browserQuestion(key, tool, input, action, deps)
  if (tool.startsWith(DESKTOP_TOOL)) return desktopQuestion(key, tool, input, deps)
  const { summary } = classify(input)
  if (tool === TERMINAL_TYPE) return terminalQuestion(key, summary, deps)
  return {
    summary,
    covers: (agreed) => {
      const { kind } = classify(agreed)
      return kind ? [kind] : []
    },
  }
}

/** The same keys do something else in a program, on another computer, or behind a command that was begun. */
const terminalQuestion = async (
  key: string,
  summary: string,
  { terminalHolder }: PermissionDeps,
): Promise<ConsentQuestion> => {
  const holder = await terminalHolder?.(key)
  return {
    summary: holder ? summary.replace('\n', () => `\n${holder}\n`) : summary,
    covers: () => [],
    holds: async () => (await terminalHolder?.(key)) === holder,
  }
}

const browserQuestion = async (
  key: string,
  tool: string,
  input: unknown,
  action: string,
  { browser }: PermissionDeps,
): Promise<ConsentQuestion> => {
  const opens = tool === BROWSER_NAVIGATE
  const frontNow = async () => (opens ? null : await browser?.browserOrigin(key))
  const front = await frontNow()
  const siteOf = (input: unknown) => (opens ? browser?.addressOrigin(textField(input, 'url')) : front) ?? null
  return {
    summary: `${siteOf(input) || '이 페이지'}에서 ${action}할까요?`,
    covers: (agreed) => {
      const site = siteOf(agreed)
      return site === null ? [] : [`site ${site}`]
    },
    holds: async () => (await frontNow()) === front,
    // The page may still move on before the tool begins.
    allowed: (agreed) => {
      if (!opens) browser?.allowedOn(key, tool, agreed, front ?? null)
    },
  }
}

const desktopQuestion = async (
  key: string,
  tool: string,
  input: unknown,
  { desktopTargets }: PermissionDeps,
): Promise<ConsentQuestion | string> => {
  const found = await desktopTargets?.(key, tool, input)
  if (!found) return REFUSALS.noDesktop
  if (!found.ok) return found.message
  const { targets } = found
  if (targets.some(({ self }) => self)) return REFUSALS.ownWindow
  const lasting = targets.filter(({ once }) => !once).map((target) => `desktop ${target.key}`)
  return {
    summary: desktopAsk(tool, input, targets),
    // What the person made of the call may act elsewhere.
    covers: (agreed) => (JSON.stringify(agreed) === JSON.stringify(input) ? lasting : []),
    everyTime: lasting.length < targets.length,
  }
}
