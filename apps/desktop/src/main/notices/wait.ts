/*
 * Turns waiting approvals and pairing requests into one common form, with the text to show and the
 * target that a click opens.
 */
import {
  idOfKey,
  isKeyOf,
  type NoticeTarget,
  oneLine,
  type PairingRequest,
  type WaitNotice,
} from '@pelmoria/contract'
import { cutText } from './notice-text'

const LABEL_MAX = 40

/** A request that needs the person's answer. */
export interface PendingWait {
  id: string
  title: string
  body: string
  target: NoticeTarget
  tool?: string
}

/** What a click on the notification of a waiting approval opens. */
export const waitTarget = ({
  sessionKey,
  projectId,
}: Pick<WaitNotice, 'sessionKey' | 'projectId'>): NoticeTarget => {
  if (isKeyOf('zun', sessionKey)) return { kind: 'zun' }
  if (isKeyOf('room', sessionKey)) return { kind: 'room', roomId: idOfKey(sessionKey) }
  return { kind: 'session', key: sessionKey, projectId }
}

export const pendingWait = (notice: WaitNotice): PendingWait => {
  const { approvalId: id, title, body, tool } = notice
  return { id, title, body, tool, target: waitTarget(notice) }
}

/**
 * The prefix keeps pairing ids apart from approval ids: `7` becomes `pairing:7`. Whoever reports
 * the answer must pass this same form.
 */
export const pairingWaitId = (requestId: string): string => `pairing:${requestId}`

/**
 * The label is trimmed before it is cut, so outer spaces don't use up its 40 characters.
 */
export const pairingWait = ({ id, label }: PairingRequest): PendingWait => ({
  id: pairingWaitId(id),
  title: '다른 기기 연결 요청',
  body: `'${cutText(oneLine(label).trim(), LABEL_MAX)}'이(가) 이 PC에 연결하려고 해요. 창에서 허용할지 정해 주세요.`,
  target: { kind: 'app' },
})
