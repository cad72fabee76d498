/*
 * Joins the box of waiting approvals, the nudger that reminds the person of them, and the methods
 * that clients call. The box reads approvals, projects and conversations through the functions
 * passed in here, and the nudger works on that same box. Decided approvals come back through the
 * event handler, which lets the box drop its row for them.
 */
import type { DecisionMethods, PmSeatBrief } from '@pelmoria/contract'
import type { ApprovalStore } from '../approvals'
import type { Area } from '../area'
import { CheckStore } from '../checks'
import type { PmService } from '../coordinator'
import type { Core, Handlers } from '../core'
import type { ProjectStore } from '../projects'
import type { SessionManager } from '../sessions'
import { DecisionBox } from './decision-box'
import { MORNING_CHECK, Nudger } from './nudger'

interface DecisionsNeeds {
  approvals: ApprovalStore
  projects: Pick<ProjectStore, 'list'>
  sessions: Pick<SessionManager, 'get' | 'placeOf' | 'zun'>
  pm: Pick<PmService, 'seatOf' | 'elsewhere' | 'questions'>
  /** Reminds the person, on their phone, of decisions that have waited for hours. */
  nudge?(): void
}

/** One box for everything that waits for the person, and the reminders of it. */
export const decisionsArea = (core: Core, needs: DecisionsNeeds) => {
  const { approvals, projects, sessions, pm, nudge } = needs
  const checks = new CheckStore(core)
  // Null without a seat or when its conversation is not found. A missing brief still gives a seat,
  // and empty texts become null.
  const seat = (projectId: string): PmSeatBrief | null => {
    const key = pm.seatOf(projectId)
    const conversation = key === null ? undefined : sessions.get(key)
    if (!conversation) return null
    const { done, next } = conversation.view().brief ?? {}
    return {
      sessionKey: conversation.key,
      title: conversation.title ?? '',
      done: done || null,
      next: next || null,
    }
  }
  const box = new DecisionBox({
    ...core,
    approvals,
    seat,
    placeOf: (key) => sessions.placeOf(key),
    projects: () => projects.list(),
    aside: (id, on) => pm.questions.aside(id, on),
    pmElsewhere: (projectId) => pm.elsewhere(projectId),
  })
  const nudger = new Nudger({
    ...core,
    box,
    send: nudge,
    // A function, so the nudger gets the time that is set when it asks, not the one at
    // construction.
    briefingAt: () => checks.briefingAt,
    // Stores the message first, because the event carries the stored message.
    post(text, meta) {
      const message = sessions.zun.post('assistant', text, meta)
      core.emit({ type: 'check.posted', checkId: MORNING_CHECK.id, message })
    },
  })
  const methods: Handlers<DecisionMethods> = {
    'nudge.list': () => box.view(),
    'nudge.snooze': ({ id, until = null }) => ({ ok: box.snooze(id, until) }),
    'nudge.dismiss': ({ id, on }) => ({ ok: box.dismiss(id, on) }),
  }

  return {
    box,
    methods: [methods],
    // Approvals closed without this event lose their row when the box next reads the pending ones.
    onEvent(event) {
      if (event.type === 'approval.decided') box.settled(event.approval)
    },
    start: () => nudger.start(),
    stop: () => nudger.stop(),
  } satisfies Area & { box: DecisionBox }
}
