import {
  type Approval,
  type ChatMessage,
  type EngineClient,
  type EngineEvent,
  twoDigits,
} from '@pelmoria/contract'
import { askLine } from '../../chat/approvals/tool-words'
import { useFollowedState } from '../../client/use-followed-state'
import { ownKey, type SeatPick } from '../map-rooms'
import { OFFICE, STATE_LABEL } from '../texts'

export interface SeatDetail {
  /** The pending approvals, oldest first. */
  approvals: Approval[]
  activity?: string
  /** The latest answers when the detail was loaded, newest first. */
  steps: { id: string; time: string; text: string }[]
  /** Whether the conversation has any messages; true until that is known. */
  started: boolean
  loaded: boolean
}

export const NO_DETAIL: SeatDetail = { approvals: [], steps: [], started: true, loaded: false }

const hhmm = (at: number): string => {
  const time = new Date(at)
  return `${twoDigits(time.getHours())}:${twoDigits(time.getMinutes())}`
}

export const stepsOf = (messages: readonly ChatMessage[]): SeatDetail['steps'] =>
  messages
    .filter(({ role, text }) => role === 'assistant' && text.trim())
    .slice(-3)
    .reverse()
    .map(({ id, ts, text }) => {
      const [line = ''] = text.trim().split(/\r?\n/, 1)
      return { id, time: hhmm(ts), text: [...line].slice(0, 80).join('') }
    })

export const afterEvent = (detail: SeatDetail, key: string | null, event: EngineEvent): SeatDetail => {
  switch (event.type) {
    case 'turn.activity':
      return event.sessionKey === key ? { ...detail, activity: event.text } : detail
    case 'phase':
      return event.sessionKey === key && event.phase === 'idle' ? { ...detail, activity: undefined } : detail
    case 'approval.requested':
    case 'approval.decided': {
      const { approval } = event
      if (approval.sessionKey !== key) return detail
      const others = detail.approvals.filter(({ id }) => id !== approval.id)
      return { ...detail, approvals: event.type === 'approval.requested' ? [...others, approval] : others }
    }
    default:
      return detail
  }
}

/** What a conversation of this PC is doing and waiting for. Without a key nothing is requested. */
export const useSeatDetail = (client: EngineClient, key: string | null): SeatDetail => {
  const [detail] = useFollowedState<SeatDetail>(client, key, {
    known: NO_DETAIL,
    // When this fails, the panel still shows the data of the office view.
    ask: async ({ activity }) => {
      const { messages, approvals } = await client.call('session.history', { key: key ?? '', limit: 20 })
      return {
        activity,
        approvals: approvals.filter(({ status }) => status === 'pending'),
        steps: stepsOf(messages),
        started: messages.length > 0,
        loaded: true,
      }
    },
    apply: (now, event) => afterEvent(now, key, event),
  })
  return detail
}

/** What the seat is doing right now, in one line. */
export const nowLine = (pick: SeatPick, { activity, started }: SeatDetail): string => {
  const { state, ask, updatedAt } = pick.seat
  if (ownKey(pick) === null) return pick.room.lounge ? OFFICE.loungeWaiting : OFFICE.statusOnly
  if (activity) return activity
  if (state === 'approval' && ask) return askLine(ask)
  if (state === 'error' && ask) return ask
  if (state === 'idle') return started ? OFFICE.endedAt(hhmm(updatedAt)) : OFFICE.notStarted
  return STATE_LABEL[state]
}
