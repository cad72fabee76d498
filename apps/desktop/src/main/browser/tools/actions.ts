// The tools that click, type and navigate.
import { isMeetAddress, toBrowserUrl } from '@pelmoria/contract'
import { clickJs, FOCUS_SECRET_JS, typeJs } from '../page-scripts'
import { type AiTab, Refused } from './ai-tab'
import { FILL_COPY, MEET_REFUSED, PAGE_COPY, PASSWORD_REFUSED } from './texts'

export const navigate = async (tab: AiTab, { url }: { url: string }) => {
  const address = toBrowserUrl(url)
  if (!address) throw new Refused(PAGE_COPY.blocked)
  tab.refuseIfOnMeet()
  if (isMeetAddress(address)) throw new Refused(MEET_REFUSED)
  await tab.host.aiNavigate(tab.sessionKey, address)
  await tab.untilDialogAnswered() // the old page may ask whether it may be left
  return tab.say(`Opened ${tab.titleAndUrl}`)
}

export const click = async (tab: AiTab, { ref }: { ref: string }, signal: AbortSignal) => {
  const answer = await tab.act(ref, 'click', clickJs(ref), signal)
  return tab.say(`${answer} · ${tab.titleAndUrl}`)
}

export const typeText = async (
  tab: AiTab,
  { ref, text, submit = false }: { ref: string; text: string; submit?: boolean },
  signal: AbortSignal,
) => {
  const answer = await tab.act(ref, 'type', typeJs(ref, text, submit), signal)
  if (answer === 'secret') throw new Refused(PASSWORD_REFUSED)
  if (answer === 'not-taken') throw new Refused(PAGE_COPY.notTaken)
  return tab.say(`${answer} · ${tab.titleAndUrl}`)
}

export const pressKey = async (tab: AiTab, { key }: { key: string }, signal: AbortSignal) => {
  tab.refuseIfOnMeet()
  const { page, origin: site } = tab // those that the person has allowed
  await tab.untilDialogAnswered(page)
  const leavesField = key === 'Enter' || key === 'Tab'
  if (!leavesField && (await tab.testForSecret(FOCUS_SECRET_JS, page))) throw new Refused(FILL_COPY.key)
  await page.key(key, { site, signal })
  return tab.say(`pressed ${key} · ${tab.titleAndUrl}`)
}
