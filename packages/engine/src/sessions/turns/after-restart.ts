import { randomUUID } from 'node:crypto'
import { isWatched, PERSON, stricter } from '../../approvals'
import type { SessionState } from '../state/session-state'
import { LEFT_CRON_JOBS_NOTE, RESTART_NOTE, RESUME_PROMPT, summaryFor } from '../texts'
import { latestQuestion } from './attached'
import { showMessage } from './posting'
import { send } from './send'
import { drain } from './turns'
import { resumeTag, sharedTag } from './work-tag'

/**
 * Resumes work that the end of the application cut off: running turns, and sub-agents and workflows that started at or
 * after `since`. The agent gets one short message; its own record has the rest. With `watchedOnly`, work that nobody
 * watched is ended instead.
 */
export const resumeAfterRestart = (session: SessionState, since: number, watchedOnly = false): boolean => {
  const { key, deps, providerSessionId } = session
  const { turns, background } = deps.tables
  const now = deps.clock.now()
  const live = session.turn?.id ?? null // the turn of a message that was sent while the application was still starting
  turns.endUnread(key, now, live)
  const cut = turns.running(key).filter(({ id }) => id !== live)
  const launched = background.runningSince(key, since)
  if (cut.length === 0 && launched.length === 0) return false

  // The new turn gets the least trusted origin of all the work that it resumes.
  const [first] = launched
  const origins = [
    ...cut.map(({ network }) => network),
    ...(first ? turns.originsFromTurnAt(key, first.at) : []),
  ]
  const network = origins.reduce(stricter, PERSON)
  const endCutOff = () => {
    for (const { id } of cut) turns.end(id, 'interrupted', now)
    if (background.markTasksStoppedSince(key, since, now)) session.refreshView()
  }
  if (watchedOnly && !isWatched(network)) {
    endCutOff()
    return false
  }
  const tag = sharedTag([...cut.slice(0, 1), ...launched].map((work) => work.tag))
  session.log('session.resume-after-restart', { providerSessionId, background: launched.length })

  const earlier = providerSessionId === null ? summaryForNewAgent(session) : null
  const cronJobsNote = session.providerId === 'claude' && !earlier ? LEFT_CRON_JOBS_NOTE : ''
  // Stores the new turn before the interrupted ones are ended, so that a crash in between loses nothing.
  send(session, RESUME_PROMPT, {
    tag: resumeTag(session, tag),
    network,
    aiNote: RESTART_NOTE + cronJobsNote + (earlier?.text ?? ''),
    earlierImages: earlier?.images,
    resume: true,
  })
  endCutOff()
  return true
}

/** Stores the agent's current or scheduled work outside turns as a running turn, so that the next start resumes it. */
export const storeWorkForRestart = (session: SessionState): void => {
  const { key, turn, childState, historyState, origin, deps } = session
  if (turn || !(childState.run.cliRunning || childState.run.reportDue || session.plansToWake)) return
  const planned = session.plansToWake ? historyState.jobs.origin : undefined
  const network = stricter(origin, planned ?? PERSON)
  deps.tables.turns.begin(key, { id: randomUUID(), tag: historyState.lastTag, network }, deps.clock.now())
}

/** A summary for an agent without a record of the conversation. */
const summaryForNewAgent = (session: SessionState) => {
  const question = latestQuestion(session)
  const answer = session.deps.tables.messages.latestAnswer(session.key) ?? ''
  return question && { text: summaryFor(question.text, answer), images: question.images }
}

/** Restores the messages that no agent had read; with `watchedOnly`, drops those of work that nobody watched. */
export const restoreHeld = (session: SessionState, watchedOnly = false): void => {
  const { key, deps, queue } = session
  const { held, messages } = deps.tables
  let count = 0
  for (const { msgId, text, tags, tag, network, keepUntil } of held.all(key)) {
    if ((keepUntil !== null && keepUntil < deps.clock.now()) || (watchedOnly && !isWatched(network))) {
      held.remove(msgId)
      continue
    }
    const message = messages.get(key, msgId)
    // Skip messages that were sent while the application was still starting: they are being handled already.
    if (!message || queue.isQueued(msgId) || session.isHeld(msgId) || session.turn?.id === msgId) continue
    queue.setTags(msgId, tags)
    showMessage(session, message, true) // a page may have read the conversation before
    const images = message.meta?.images ?? []
    const typed = tag === null ? message.text : null
    queue.hold({ msgId, text, typed, images, tag, network, sticky: false, resume: false })
    count++
  }
  if (count === 0) return
  session.log('session.held-restored', { count })
  session.emitPhase()
  drain(session)
}
