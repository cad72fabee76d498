import type { Approval, GlassCard, GlassState, WaitNotice } from '@pelmoria/contract'
import type { AskedApproval } from '../approvals'
import { glassLine } from './glass-line'
import { GLASS_COPY } from './texts'

const CARDS_MAX = 5
/** Limit for the sentence that is read aloud. It may be longer than a displayed line. */
const SAY_MAX = 120

const glassCard = ({ approvalId, sessionKey, title, body }: WaitNotice, askedAt: number): GlassCard => {
  const where = glassLine(title) || GLASS_COPY.where
  const what = glassLine(body) || GLASS_COPY.what
  return {
    id: approvalId,
    sessionKey,
    where,
    what,
    say: glassLine(`${where} · ${what}`, SAY_MAX),
    actions: [{ id: 'phone', label: GLASS_COPY.phone }],
    askedAt,
  }
}

/**
 * Builds the glance from everything that waits for the person, oldest first, and the number of working conversations.
 */
export const glassState = (
  pending: readonly AskedApproval[],
  noticeOf: (approval: Approval) => WaitNotice,
  working: number,
): GlassState => {
  const waiting = pending.length
  return {
    v: 1,
    status: { line: GLASS_COPY.status(working, waiting) || GLASS_COPY.quiet, working, waiting },
    cards: pending.slice(0, CARDS_MAX).map(({ approval, askedAt }) => glassCard(noticeOf(approval), askedAt)),
  }
}

/** Two glances with the same key look the same. */
export const glassKey = ({ status, cards }: GlassState): string =>
  JSON.stringify([status, cards.map(({ id, where, what }) => [id, where, what])])
