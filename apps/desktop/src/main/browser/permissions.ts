import { MEET_ORIGIN, originOf } from '@pelmoria/contract'
import type { PageHandle, PermissionRequest } from '../platform'

const HARMLESS = new Set(['clipboard-sanitized-write'])

interface PermissionDeps {
  askMic?(address: string): Promise<boolean>
  onMicChange(page: PageHandle): void
}

const onMeet = (address: string) => originOf(address) === MEET_ORIGIN

const isMeetMicrophone = ({ kind, url, mainFrame, mediaTypes }: PermissionRequest) =>
  kind === 'media' &&
  onMeet(url) &&
  mainFrame &&
  mediaTypes.length > 0 &&
  mediaTypes.every((type) => type === 'audio')

/**
 * Refuses the permissions that sites ask for, except harmless ones and the microphone for Google Meet. That one needs
 * the person's consent, and lasts while the tab stays on Google Meet.
 */
export function denyPermissions({ askMic, onMicChange }: PermissionDeps) {
  const held = new WeakSet<PageHandle>()
  const watched = new WeakSet<PageHandle>()
  const questions = new WeakMap<PageHandle, Promise<boolean>>()

  /** Grants the microphone until the page leaves the meeting site or closes. */
  function grant(page: PageHandle): void {
    held.add(page)
    onMicChange(page)
    if (watched.has(page)) return
    watched.add(page)
    const revoke = () => held.delete(page) && onMicChange(page)
    page.on('committed', (url) => onMeet(url) || revoke())
    page.on('gone', revoke)
  }

  async function decide(page: PageHandle, answer: Promise<boolean>): Promise<boolean> {
    const yes = await answer.catch(() => false) // a failed question counts as a refusal
    questions.delete(page)
    if (!yes || page.destroyed || !onMeet(page.url())) return false
    grant(page)
    return true
  }

  return {
    micHeld: (page: PageHandle): boolean => held.has(page),
    permit: async (page: PageHandle, request: PermissionRequest): Promise<boolean> => {
      if (HARMLESS.has(request.kind)) return true
      if (!askMic || !isMeetMicrophone(request)) return false
      if (held.has(page)) return true
      const question = questions.get(page) ?? decide(page, askMic(request.url))
      questions.set(page, question)
      return question
    },
  }
}
