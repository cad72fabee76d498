import { idOfKey, isKeyOf, type NoticeTarget, type WaitNotice } from '@pelmoria/contract'

/** Something that waits for the person's answer. */
export interface PendingWait {
  id: string
  title: string
  body: string
  target: NoticeTarget
  tool?: string
}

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
