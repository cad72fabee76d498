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
   * What the consent also covers later in this conversation: a class of commands, a web site or desktop applications.
   * `input` is the one that the person accepted, perhaps after an edit.
   */
  covers(input: unknown): string[]
  /** Ask even if earlier consent covers the call. */
  everyTime?: boolean
  /**
   * Whether the call would still act on the page or terminal program that the question named. Checked after the answer.
   */
  stillApplies?(): Promise<boolean>
  /** Called with the final input just before the call runs. */
  allowed?(input: unknown): void
}

/** Builds the question. If the call is impossible, returns the reason as a text instead. */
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

/**
 * The card says who would get the typed line if it is not the shell: a running program, another computer or an
 * unfinished command.
 */
const terminalQuestion = async (
  key: string,
  summary: string,
  { terminalHolder }: PermissionDeps,
): Promise<ConsentQuestion> => {
  const holder = await terminalHolder?.(key)
  return {
    summary: holder ? summary.replace('\n', () => `\n${holder}\n`) : summary,
    covers: () => [],
    stillApplies: async () => (await terminalHolder?.(key)) === holder,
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
  const readFrontSite = async () => (opens ? null : await browser?.browserOrigin(key))
  const frontSite = await readFrontSite()
  const siteOf = (input: unknown) =>
    (opens ? browser?.addressOrigin(textField(input, 'url')) : frontSite) ?? null
  return {
    summary: `${siteOf(input) || '이 페이지'}에서 ${action}할까요?`,
    covers: (agreed) => {
      const site = siteOf(agreed)
      return site === null ? [] : [`site ${site}`]
    },
    stillApplies: async () => (await readFrontSite()) === frontSite,
    // The page may navigate before the tool starts, so the browser allows the call only on this site.
    allowed: (agreed) => {
      if (!opens) browser?.allowedOn(key, tool, agreed, frontSite ?? null)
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
    // If the person has edited the call, it may act on other applications. So the consent covers no later calls.
    covers: (agreed) => (JSON.stringify(agreed) === JSON.stringify(input) ? lasting : []),
    everyTime: lasting.length < targets.length,
  }
}
