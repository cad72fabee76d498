import {
  clustersOf,
  type EngineEvent,
  idOfKey,
  isKeyOf,
  type NoticeTarget,
  type WaitNotice,
} from '@pelmoria/contract'
import type { Shell } from '../shell'

const SEEN_MAX = 500
const TITLE_MAX = 60
const ON_SCREEN_MAX = 16
const CONVERSATION = /^[\w:-]{1,128}$/

/** Tells the person, by notices of the system, what waits for them while they look elsewhere. */
export class Notices {
  /** The conversations that the main window's page shows; "zun" is the assistant's. */
  private onScreen: readonly string[] = []
  /** The latest approvals that were told, or that the person saw by themselves. */
  private readonly seen = new Set<string>()
  private readonly shown = new Map<string, { close(): void }>()

  constructor(private readonly shell: Shell) {
    shell.platform.on('notices:viewing', (sender, viewing) => {
      if (sender.trustedBy(...shell.windows())) this.onScreen = conversationsIn(viewing)
    })
  }

  /** Something that the person should know, but need not answer. */
  readonly notify = (title: string, body: string): void => {
    this.show(title, body, { kind: 'app' })
  }

  /** Something that waits for the person. */
  readonly waiting = (notice: WaitNotice): void => {
    const { approvalId: id, title, body } = notice
    if (this.seen.has(id)) return
    this.seen.add(id)
    for (const oldest of [...this.seen].slice(0, -SEEN_MAX)) this.seen.delete(oldest)
    const target = targetOf(notice)
    if (this.isLookingAt(target)) return
    const shown = this.show(shorten(title), body, target)
    if (shown) this.shown.set(id, shown)
  }

  /** What was decided elsewhere needs no notice any more. */
  readonly onEvent = (event: EngineEvent): void => {
    if (event.type !== 'approval.decided') return
    const { id } = event.approval
    this.shown.get(id)?.close()
    this.shown.delete(id)
  }

  private show(title: string, body: string, target: NoticeTarget): { close(): void } | undefined {
    const { background, platform } = this.shell
    return background ? undefined : platform.notify({ title, body, click: () => void this.goTo(target) })
  }

  private async goTo(target: NoticeTarget): Promise<void> {
    await this.shell.open()
    for (const window of this.shell.windows()) window.send('notices:open', target)
  }

  private isLookingAt(target: NoticeTarget): boolean {
    const looks = this.shell
      .windows()
      .some(({ visible, minimized, focused }) => visible && !minimized && focused)
    return looks && this.onScreen.includes(target.kind === 'session' ? target.key : target.kind)
  }
}

const conversationsIn = (viewing: unknown): string[] => {
  const { sessions } = (viewing ?? {}) as { sessions?: unknown }
  if (!Array.isArray(sessions)) return []
  return sessions.filter((id) => typeof id === 'string' && CONVERSATION.test(id)).slice(0, ON_SCREEN_MAX)
}

const targetOf = ({ sessionKey, projectId }: WaitNotice): NoticeTarget => {
  if (isKeyOf('zun', sessionKey)) return { kind: 'zun' }
  if (isKeyOf('room', sessionKey)) return { kind: 'room', roomId: idOfKey(sessionKey) }
  return { kind: 'session', key: sessionKey, projectId }
}

const shorten = (title: string): string => {
  const clusters = clustersOf(title)
  return clusters.length <= TITLE_MAX ? title : `${clusters.slice(0, TITLE_MAX).join('').trimEnd()}…`
}
