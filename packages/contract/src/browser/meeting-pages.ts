import { parseUrl } from '../vault'
import { originOf, toBrowserUrl } from './address'

const MEET_HOST = 'meet.google.com'
export const MEET_ORIGIN = `https://${MEET_HOST}`

export const BROWSER_SERVER = 'pelmoria-browser'
const TOOL = `mcp__${BROWSER_SERVER}__`

const MEET_LOOK_TOOLS = ['browser_snapshot', 'browser_screenshot', 'browser_tabs'].map((name) => TOOL + name)

/** Whether this is a page of Google Meet. Accepts an address as a person types it. */
export const isMeetAddress = (address: string | null): boolean =>
  parseUrl(toBrowserUrl(address ?? '') ?? '')?.hostname.replace(/\.$/, '') === MEET_HOST

export const isMeetCall = (address: string): boolean =>
  originOf(address) === MEET_ORIGIN &&
  /^\/[a-z]{3}-[a-z]{4}-[a-z]{3}\/?$/.test(parseUrl(address)?.pathname ?? '')

/** The AI may not join or operate a meeting; that is left to the person. `front` is the origin of the AI's tab. */
export const browserMeetRefused = (toolName: string, input: unknown, front: string | null): boolean => {
  if (!toolName.startsWith(TOOL)) return false
  const { url, action } = (input ?? {}) as { url?: unknown; action?: unknown }
  if (toolName === `${TOOL}browser_navigate` && typeof url === 'string' && isMeetAddress(url)) return true
  if (!isMeetAddress(front) || MEET_LOOK_TOOLS.includes(toolName)) return false
  return !(toolName === `${TOOL}browser_tab` && (action === 'new' || action === 'select'))
}
